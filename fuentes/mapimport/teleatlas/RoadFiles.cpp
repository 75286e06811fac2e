// What is done to the road files of a TeleAtlas delivery before they are read.
#include "formats/dbf/TParserDBF.h"
#include "mapimport/MapLayers.h"
#include "mapimport/ShapeWriter.h"
#include "mapimport/SourceJoining.h"
#include "mapimport/SourceReader.h"
#include "mapimport/teleatlas/TMapImportTeleatlas.h"

namespace {

// A shapefile's record of a plain line in one part; its points follow.
struct LineHead {
    static constexpr int kPlainLine = 3;
    // The fields follow the record's bytes, 48 in all. The box is four doubles, held as eight
    // integers so that no padding slips in before it.
    int32_t type, box[8], parts, points, firstOfPart;
};

// The points that stay keep their bytes.
void Simplificar_Capa_NW(std::string& record, const SourceReader& source, const TProyeccion& projection) {
    constexpr double kTolerance = 2;
    constexpr size_t kPointBytes = 2 * sizeof(double);
    LineHead head;
    if (record.size() < sizeof head) return;
    std::memcpy(&head, record.data(), sizeof head);
    // Anything but a simple line stays untouched. Two points can't be thinned, and the exact size,
    // 48 + 5 * 16 = 128 bytes for five points, rules out records that carry further data.
    if (head.type != head.kPlainLine || head.parts != 1 || head.points < 3 ||
        record.size() != sizeof head + head.points * kPointBytes)
        return;

    TPolilineaCoords line;
    for (size_t place = sizeof head; place < record.size(); place += kPointBytes) {
        double xy[2];
        std::memcpy(xy, &record[place], kPointBytes);
        TPuntoCoord point;
        // One point that can't be converted leaves the whole record as it was, since it is
        // replaced only at the end.
        if (!source.projection.Proyeccion_a_Coords(vector2D(xy[0], xy[1]), point, source.datum)) return;
        // Each point carries the place of its bytes through the reduction, so that they can be
        // copied from the old record without converting coordinates back.
        point.SetAux(int64_t(place));
        line.AddVertex(point);
    }
    line.Reduccion_Douglas_Peucker(projection, kTolerance, kTolerance * kTolerance);
    // The box is kept: the points that stay are some of the old ones, so it still encloses them.
    head.points = line.puntos.Numero();
    std::string thinned(reinterpret_cast<const char*>(&head), sizeof head);
    for (const TPuntoCoord& point : line.Vertices()) thinned.append(record, size_t(point.Aux()), kPointBytes);
    record = std::move(thinned);
}

// The order decides when several apply: an unpaved pedestrian way becomes LAYER_Unpaved, and a
// ferry stays a ferry whatever its form. A road class of -1 becomes the unclassified layer, and
// other classes pass unchanged.
int MergedRoadClass(int featureType, int backRoad, int form, int roadClass) {
    if (featureType == kFerryElement) return LAYER_Ferry;
    if (backRoad) return LAYER_Unpaved;
    if (form == FOW_ParkingPlace || form == FOW_ParkingGarage || form == FOW_ParkingEntrance)
        return LAYER_ServiceRoad;
    if (form == FOW_PedestrianZone || form == FOW_Walkway) return LAYER_Pedestrian;
    return roadClass == -1 ? LAYER_UnclassifiedRoad : roadClass;
}

const char* RouteNumberColumn(const DString& edition) {
    // Compared letter by letter, case included, so an edition must be spelt as here to count as
    // older.
    constexpr std::string_view kOlder[] = {"07q2", "08t1", "08t2", "08t3", "08Q1", "08Q2", "08Q3"};
    return std::ranges::count(kOlder, edition.View()) ? "ROUTENUM" : "SHIELDNUM";
}

}  // namespace

void TMapImportTeleatlas::SimplifyShp(const TStringNomFitx& original, const TStringNomFitx& target,
                                      const DString& name) {
    monitor.Detail = DString("Simplificando ") << original.nom_fitx_ext();
    // Has to exist before the reader below opens it.
    Crea_Archivo_IMP(WorkFile(name, "imp"), original);
    SourceReader source(WorkFile(name, "imp"), *this);
    ShapeWriter thinned(target);
    thinned.Append(original, monitor,
                   [&](std::string& record) { Simplificar_Capa_NW(record, source, proyeccion); });
    PartialFile table(WithExtension(target, "dbf"));
    // The table is copied whole because thinning changes records but drops none, so each row still
    // belongs to its line.
    Copy_File(WithExtension(original, "dbf"), table.name);
    // The shapefile is finished last: it is the target by which PrepareSourceFolders judges
    // whether the work is up to date, so its table should be in place first.
    table.Finish(), thinned.Finish();
}

// Beside "x_nw.shp" comes the thinned "x_r-nw.shp".
void TMapImportTeleatlas::PrepareSourceFolders() {
    constexpr int kKindLetters = 2;
    for (const TStringNomFitx& folder : preparedFolders)
        for (const DString& name : WordsOf(simplifiedMapList)) {
            // Of several matching files in a folder, just the first is thinned.
            const FileNames found = FilesLike(folder, DString("*_") << name << ".shp");
            if (found.empty()) continue;
            DString thinned = found[0].nom_fitx_sinext();
            // Counts on names that end in a kind of two letters, before which the mark goes.
            thinned.Inserta("r-", thinned.strlen() - kKindLetters);
            const TStringNomFitx target = Inside(folder, thinned << ".shp"),
                                 table = WithExtension(found[0], "dbf");
            if (!Exists(table)) FailMissingFile(table);
            MakeIfOutdated(target, {found[0], table}, [&] { SimplifyShp(found[0], target, name); });
        }
}

// The column FRC becomes the road's layer, and its name begins with its route number.
void TMapImportTeleatlas::Fusiona_Campos_FRC_TOW() {
    const TStringNomFitx file = WorkFile(networkMap, "dbf"), marker = WorkFile(networkMap, "dbfok");
    // FRC is overwritten in place, and a second pass would take the layers for road classes. The
    // marker prevents that.
    if (Exists(marker)) return;
    TParserDBF table;
    if (!Exists(file)) FailMissingFile(file);
    if (DString error; !table.Abre(file, error, true)) FailJob(error);
    const int form = table.GetNumCampo("FOW"), roadClass = table.GetNumCampo("FRC"),
              name = table.GetNumCampo("NAME"), type = table.GetNumCampo("FEATTYP"),
              backRoad = table.GetNumCampo("BACKRD"),
              route = table.GetNumCampo(RouteNumberColumn(nombre_fecha));
    // Without these two columns there is nothing to merge, and no marker is left.
    if (form < 0 || roadClass < 0) return;

    table.Cache_To_Ram(nullptr, 0);
    monitor.Start(table.Numero());
    for (int row = 0; row < table.Numero(); row++, Advance(monitor)) {
        // A column that the table lacks reads as empty text, which atoi turns into 0: without
        // BACKRD, no road counts as unpaved.
        const auto cell = [&](int column) {
            DString text;
            if (column >= 0) table.GetValorCampo(row, column, text);
            return text;
        };
        const int former = cell(roadClass).atoi(),
                  merged =
                      MergedRoadClass(cell(type).atoi(), cell(backRoad).atoi(), cell(form).atoi(), former);
        if (merged != former && !table.SetValorCampo(row, roadClass, DString() << merged)) FailWriting(file);
        // Route "N-340" and name "Calle Mayor" give "N-340  Calle Mayor". A name that already
        // begins with the number is left alone, and so is one without a route number, since any
        // text starts with an empty one.
        if (DString number = cell(route); name >= 0 && !cell(name).View().starts_with(number.View()) &&
                                          !table.SetValorCampo(row, name, number << "  " << cell(name)))
            FailWriting(file);
    }
    if (!table.Cierra()) FailWriting(file);
    // Written after the table has closed well, so that a failed run isn't taken for a finished
    // one.
    WriteText(marker, "FRC-TOW ya unidos!");
}
