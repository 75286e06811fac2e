#pragma once
#include <vector>

#include "base/TStringNomFitx.h"

struct TDatosVersionGPS;

// A Magellan unit that mounts as a disk: where its files are, and of which kind. Older ones have
// "usbtrans/unit_id.dat" at their root and files of their own; newer ones have it below "sys", and GPX files.
struct MagellanDisk {
    enum Format { kNone, kOwnFiles, kGpx };
    struct Folder {
        TStringNomFitx path;
        const char* extension = "";

        std::vector<TStringNomFitx> Files() const;
    };

    // Where the unit keeps one of its system files.
    static Format SelectDataProtocol(const TStringNomFitx& root, const char* relative, TStringNomFitx& file);
    static constexpr const char* kIdentity = "usbtrans/unit_id.dat";

    bool Open(const TStringNomFitx& root);  // false: it is no such unit. These two throw TErrorPr
    void ReadIdentity(TDatosVersionGPS& version) const;

    Format format = kNone;
    TStringNomFitx identity;
    Folder routes, tracks, waypoints;
};
