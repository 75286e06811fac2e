#pragma once

// While one lives, its thread is handed out the preset colours from the first on, and the others go on as
// before: what only looks at a file shows it alike each time, and uses no colour up.
class PresetsFromFirst {
public:
    PresetsFromFirst();
    ~PresetsFromFirst();
    PresetsFromFirst(const PresetsFromFirst&) = delete;
    PresetsFromFirst& operator=(const PresetsFromFirst&) = delete;

private:
    int next_ = 0;
    int* const outer_;
};
