#pragma once
#include "base/TStringNomFitx.h"

class FileTransaction;
class TCjtoPolilineasCoords;
class TMonitorProc;

// Writes the table that goes with the features, a row for each: with the columns that they have, or else with
// those of their properties. Texts that no column holds get one. The table and its side files are staged.
bool StageTable(TCjtoPolilineasCoords& features, const TStringNomFitx& file, FileTransaction& files,
                DString& error, TMonitorProc* monitor);

// The table that lies beside a file of another program. "x.dbf" belongs to "x.shp" where that is there, too.
bool FindTableBeside(const TStringNomFitx& file, TStringNomFitx& table);

// An MPV file's own table lies beside it as "x.mpv.dbf": "x.dbf" may be a shapefile's.
TStringNomFitx TableOfMpv(const TStringNomFitx& map);
