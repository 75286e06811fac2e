#pragma once
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

class TBalizas;
class TMonitorProc;
class TSchemaImportDataGPS;

// Imports a table in a text file as waypoints. Any thread.
struct ImportTxtWpt {
    // A new waypoint file, the caller's; null when the file can't be read or the user cancels. Lines without
    // a position, such as a heading, are left out: `error` then is a note ("@...") that tells how many.
    static TBalizas* Run(const TStringNomFitx& file, const TSchemaImportDataGPS& schema, DString& error,
                         TMonitorProc* monitor = nullptr);

    // The values of one line: see TextTable::Split.
    static void Separa_en_Palabras_Import(const DString& line, VectorS<DString>& values,
                                          const char* separators, const char* innerSeparators);
};
