#pragma once
#include "base/System.h"

// The program as the desktop shows it, beside its windows.
struct TAppIcon {
    static void AddToRecent(const TStringNomFitx& file) { AddRecentDocument(file); }
    static void SetBadgeNumber(int n);  // on its icon, where the desktop has a place for one; 0: none
};
