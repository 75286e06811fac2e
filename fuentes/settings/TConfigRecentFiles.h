#pragma once
#include "files/ini/TConfigRecent.h"

// The files opened last, of whatever kind, and the last track and map among them.
class TConfigRecentFiles {
public:
    TConfigRecent Recent;
    TstringConfig Last_Track, Last_Maps;

    TConfigRecentFiles(bool linked, const char* key, TConfiguracion& store);

    // `filter` leaves out kinds that nobody opens by themselves, such as pictures and archives. Files of the
    // temporary folder are never kept.
    void Nuevo_Archivo(const char* name, bool filter);
};
