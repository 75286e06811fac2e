#pragma once
#include <functional>

#include "formats/dbf/TDatosPRT.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "geocoding/index/IndexFormat.h"
#include "geocoding/sources/SourceFiles.h"
#include "mapimport/JobWork.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

struct JobSettings;

// Hands out the features of a source file one by one, in the order of the file, and keeps none.
//
// A feature's record is its row in a shapefile's table, or else its place in the file. It is the same at each
// reading, and is the id of a road in cells, network and address index. Features of a shapefile come with
// what the template beside it makes of their rows; texts are in the program's code page.
class SourceReader {
public:
    using Visit = std::function<void(TPolilineaCoords& feature, int record)>;

    SourceReader(const TStringNomFitx& calibration, const JobSettings& job);  // the source's IMP file
    void ForEach(TMonitorProc& monitor, const Visit& visit);

    TStringNomFitx file;
    SourceTable table;          // of a shapefile
    TCjtoPolilineasCoords set;  // has the layers and levels that the file's plug-in gives
    TPolilineaCoords outline;   // from the calibration; may be empty
    TProyeccion projection;     // of the file's coordinates
    int datum = -1;
    int records = 0;  // so far

private:
    int Bind(TPolilineaCoords& feature);

    TShapesDBFParser attributes_;
    const bool checksRows_;
};

// Fails when the table lacks the column that its template names for it.
void RequireColumn(const TShapesDBFParser& table, const TStringNomFitx& file, Relation which);
// Opens a side table of the sources; false: there is none.
bool OpenTable(SourceTable& table, const TStringNomFitx& file, int codepage);
// Those of one side of a street. An address index holds none beyond 32767: such a side has none.
TTramoCalle_v2::Side HouseNumbers(SourceTable& table, int row, const char* first, const char* last);
void ForEachRow(SourceTable& table, TMonitorProc& monitor, const std::function<void(int row)>& visit);
