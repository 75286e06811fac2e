#pragma once

// As long as it lives, other threads get ShownData only between two events of the main thread, which makes
// it.
class JobsBetweenEvents {
public:
    JobsBetweenEvents();
    ~JobsBetweenEvents();
    JobsBetweenEvents(const JobsBetweenEvents&) = delete;
    JobsBetweenEvents& operator=(const JobsBetweenEvents&) = delete;
};
