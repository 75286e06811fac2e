#pragma once

// Whether what is painted now gets the colours of the night: as the user has chosen, but never on paper.
bool NightColours();

// While one lives, on any thread, all is painted in the colours of the day: for paper and for other programs.
class DayColours {
public:
    DayColours();
    ~DayColours();
    DayColours(const DayColours&) = delete;
    DayColours& operator=(const DayColours&) = delete;
};
