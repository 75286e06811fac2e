/*
 * Reads a source map one feature at a time. The constructor takes the map file, its projection and
 * its outline from the calibration, and for a shapefile opens the table beside it. ForEach then
 * passes the features through Bind, which ties each to its row, and on to the visitor, who must
 * copy what is to be kept.
 */
#include "mapimport/SourceReader.h"

#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TDatosPRT.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "formats/dbf/TParserDBF.h"
#include "mapimport/JobSettings.h"
#include "mapindex/host/TPlugInVectorMapLoader.h"
#include "maps/element/TMapa.h"
#include "vectormaps/TMapaVectorial.h"

SourceReader::SourceReader(const TStringNomFitx& calibration, const JobSettings& job)
    : checksRows_(!job.Has(JOB_SkipTableCheck)) {
    constexpr int kEightBitPage = 1;  // UTF-8, or else Western
    TMapa map;
    if (!Exists(calibration)) FailMissingFile(calibration);
    if (DString error; !map.Lee(calibration, error, nullptr)) FailJob(error << " (" << calibration << ")");
    file = map.Pon_Path_Archivo_Mapa(map.vectorFile), projection = map.projection, datum = map.datum;
    if (const TPolilineaCoords* zone = map.GetZonaUtil(false)) outline.CopyExactly(*zone);
    if (!Exists(file)) FailMissingFile(file);
    // Other formats have no table here: `attributes_` stays closed, and Bind numbers their
    // features by counting.
    if (!file.es_extension("shp")) return;

    const TStringNomFitx rows = WithExtension(file, "dbf");
    attributes_.codepage = job.codepage ? job.codepage : kEightBitPage;
    if (!OpenTable(table, rows, job.codepage)) FailMissingFile(rows);
    if (DString error; !attributes_.Abre(rows, error, nullptr, false)) FailJob(error);
    // A vendor's templates serve many files; without its layer, any other source would be all motorways.
    if (!job.Has(JOB_Generic)) return;
    RequireColumn(attributes_, rows, Relation::LayerId);
    // which the bans name
    if (job.roadRestrictionsMap.strlen()) RequireColumn(attributes_, rows, Relation::PolyId);
}

int SourceReader::Bind(TPolilineaCoords& feature) {
    if (!attributes_.table) return records++;
    // Records count from 1, rows from 0: id 5 is row 4, and `records` is then at least 5. Here
    // that holds the highest number seen, not how many came.
    const int row = feature.id_origen - 1;
    records = std::max(records, row + 1);
    if (row >= table.Count()) {
        if (checksRows_)  // "%s is damaged at record %s"
            FailJob(WithNames(PtrIdiomaDef->Fendrilo[22502], file, DString() << row + 1));
        // With the check turned off the feature is skipped, as ForEach visits only rows from 0 up.
        return -1;
    }
    feature.datos_dbf = std::make_unique<TDatosShapeDBF>(&feature);
    attributes_.GetDatosShape(row, *feature.datos_dbf);
    feature.Lee_Atributos_DBF(nullptr);
    return row;
}

// Nothing may be thrown through a plug-in: a failure stops it, and is passed on afterwards.
void SourceReader::ForEach(TMonitorProc& monitor, const Visit& visit) {
    monitor.Start(1);
    TMonitorProcHijo reading(&monitor, 1);
    std::exception_ptr failure;
    records = 0;
    set.acceptLine = [&](TCjtoPolilineasCoords&, TPolilineaCoords& feature) {
        try {
            // After a failure, features that still arrive are passed over, as the loader may not
            // stop at once.
            if (const int record = failure ? -1 : Bind(feature); record >= 0) visit(feature, record);
        } catch (...) {
            failure = std::current_exception();
            reading.Cancelar();
        }
        return false;
    };

    DString error;
    bool read;
    if (file.es_extension("txt")) {
        TMapaVectorial whole(nullptr);
        read = whole.Lee(file, error, &reading);
        for (TPolilineaCoords& feature : whole.features.lineas) set.acceptLine(set, feature);
    } else {
        read = TPlugInVectorMapLoader().Lee_Vectorial(file, projection, datum, error, &reading, set, nullptr);
    }
    // The callback refers to locals of this method and must not outlive them.
    set.acceptLine = nullptr;
    // Comes before Require, since the failure has cancelled the reading, and an error from that
    // would hide the cause.
    if (failure) std::rethrow_exception(failure);
    Require(read, monitor, error);
}

void RequireColumn(const TShapesDBFParser& table, const TStringNomFitx& file, Relation which) {
    // Without a template, or with a column that is empty or begins with #, nothing is required.
    const DString column = table.pattern ? (*table.pattern)[which].column : DString();
    if (column.strlen() && column[0] != '#' && table.table->GetNumCampo(column) < 0)
        FailJob(WithNames(PtrIdiomaDef->Fendrilo[22509], file, column));  // "%s lacks the column %s"
}

bool OpenTable(SourceTable& table, const TStringNomFitx& file, int codepage) {
    // Only a missing file gives false; one that can't be opened fails the job. Callers can so
    // treat a table as optional.
    if (!Exists(file)) return false;
    // "The table %s is damaged"
    if (!table.Open(file, codepage)) FailJob(WithNames(PtrIdiomaDef->Fendrilo[22501], file));
    return true;
}

TTramoCalle_v2::Side HouseNumbers(SourceTable& table, int row, const char* first, const char* last) {
    const long long from = table.Number(row, first), to = table.Number(row, last);
    // The numbers are kept in 16 bits, so 1 to 40000 gives an empty side rather than a cut number.
    if (std::max(from, to) > INT16_MAX) return {};
    return {int16_t(from), int16_t(to)};
}

void ForEachRow(SourceTable& table, TMonitorProc& monitor, const std::function<void(int row)>& visit) {
    monitor.Start(table.Count());
    for (int row = 0; row < table.Count(); row++, Advance(monitor)) visit(row);
}
