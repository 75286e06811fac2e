#pragma once

#include <vector>

#include "base/TStringNomFitx.h"

// Links that name a file beside the one that they stand in: "photos/hut.jpg", "../notes.txt",
// "my%20hut.html#way".

class TElementoGPS;

struct LinkedFile {
    TStringNomFitx file;
    DString place;  // "#way", or what else follows the name
    bool isThere = false;
};

// `link` is such a reference, and stands in `owner`.
LinkedFile FindLinkedFile(const DString& link, const TStringNomFitx& owner);

// While an element's file is written in another folder, its links lead on from there. They go back, unless
// the element is to stay with that file.
class MovedLinks {
public:
    MovedLinks(TElementoGPS& element, const TStringNomFitx& file);
    ~MovedLinks();
    MovedLinks(const MovedLinks&) = delete;
    MovedLinks& operator=(const MovedLinks&) = delete;

    void Add(TElementoGPS& element);  // a track, a route or waypoints that go into the same file
    void Keep() { former_.clear(); }

private:
    struct Link {
        TElementoGPS* holder;  // a waypoint or a track
        DString address, text;
    };
    void Move(TElementoGPS& holder);

    TStringNomFitx from_, to_;
    std::vector<Link> former_;
};
