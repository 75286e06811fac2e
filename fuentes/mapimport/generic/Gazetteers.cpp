/*
 * Turns the lines of a gazetteer into point features. A parser chosen by the job's format makes
 * each line a CPOIData; ReadGazetteer then translates its type to a layer with the template,
 * checks layer, place and zone, and only then adds a feature. A parser signals a line it can't use
 * by an empty point, which that check sorts out.
 */
#include "mapimport/generic/Gazetteers.h"

#include "files/TFicheroZKV.h"
#include "formats/dbf/TDatosPRT.h"
#include "geo/datums/TListaDatums.h"
#include "mapimport/JobSettings.h"
#include "mapimport/MapLayers.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

struct CPOIData {
    DString name, type;
    TPuntoCoord point;  // empty: the line gives no place
};

// Fields between tabs.
CPOIData ParseGeoNames(const DString& line) {
    enum Field { Name = 1, Latitude = 4, Longitude, FeatureCode = 7, Elevation = 15 };
    const TPalabrasStr fields(line, "\t", -1, true);
    // The feature code is the last field that a line can't do without; a shorter one gives an
    // empty place.
    if (fields.Numero <= FeatureCode) return {};
    CPOIData place{fields[Name], fields[FeatureCode], {}};
    // The line has latitude before longitude, but SetDegrees takes them the other way round.
    place.point.SetDegrees(Datof(fields[Longitude]), Datof(fields[Latitude]));
    place.point.alt = float(DString(fields[Elevation]).atoi());
    return place;
}

// Fields of fixed width, with decametres of the extended Lambert II grid.
class BDNymeParser {
public:
    BDNymeParser() { lambert_.Set_Proyeccion(PROY_Lambert_II_etendu); }

    CPOIData operator()(const DString& line) const {
        // Each field ends where the next begins. Coordinates are whole tens of metres, so 60000 in
        // the x field means 600000 m.
        constexpr int kX = 13, kY = 19, kName = 25, kType = 95, kTypeEnd = 99, kLineLength = 114,
                      kMetresPerUnit = 10;
        if (line.strlen() < kLineLength) return {};
        CPOIData place{line.SubString(kName, kType), line.SubString(kType, kTypeEnd), {}};
        const vector2D metres =
            vector2D(line.SubString(kX, kY).atoi(), line.SubString(kY, kName).atoi()) * kMetresPerUnit;
        if (!lambert_.Proyeccion_a_Coords(metres, place.point, datum_)) return {};
        // The projection yields coordinates in NTF; they are brought to datum 0 before they are
        // compared with the zone or stored.
        place.point.Convierte_Datum(datum_, 0);
        return place;
    }

private:
    TProyeccion lambert_;
    int datum_ = Datums->Obten_Datum_Str("NTF");
};

// Its bytes as they are: blanks at its start belong to a field.
bool NextLine(TFicheroZKV& file, DString& line) {
    line = "";
    if (file.eof()) return false;
    // The end of the file closes a line too, so a last line without a newline isn't lost. Carriage
    // returns are dropped wherever they stand.
    for (char c; !file.eof() && (c = char(file.fgetc())) != '\n';)
        if (c != '\r') line << c;
    return true;
}

}  // namespace

void ReadGazetteer(const TStringNomFitx& name, const JobSettings& job, TCjtoPolilineasCoords& places,
                   TMonitorProc& monitor) {
    constexpr int kLeftOutWarning = 20101, kEightBitPage = 1, kSteps = 1000;
    if (job.POIMapFormat != "GeoNames" && job.POIMapFormat != "BDNyme") return;
    std::function<CPOIData(const DString&)> parse = ParseGeoNames;
    if (job.POIMapFormat == "BDNyme") parse = BDNymeParser();
    TDatosPRT pattern;
    TFicheroZKV file;
    if (!pattern.Lee_PRT(WithExtension(name, "prt"))) FailMissingFile(WithExtension(name, "prt"));
    if (!file.Abre(name, file.MF_Read | file.MF_Binary)) FailMissingFile(name);

    monitor.Detail = "Reading file";
    monitor.Start(kSteps);
    int leftOut = 0;
    DString firstLeftOut;
    // A maxItems below 1 sets no limit. Places that were in the set before count towards it. The
    // check for cancelling stands in the loop's step so that it also runs after lines that are
    // skipped.
    for (DString line; (job.maxItems < 1 || places.Numero() < job.maxItems) && NextLine(file, line);
         StopIfCancelled(monitor)) {
        monitor.Position = int(kSteps * file.PosActual64() / file.FileSize64());
        CPOIData place = parse(line);
        place.name.Saca_EspaciosTabs_AntesDespues(), place.type.Saca_EspaciosTabs_AntesDespues();
        DString translated = place.type;
        // The translation overwrites its argument. A text that comes back unchanged counts as a
        // type without an entry and gets layer 0, which is refused below.
        const int layer = pattern[Relation::LayerId].TranslateData(translated) && translated != place.type
                              ? translated.atoi()
                              : 0;
        if (layer < 1 || layer > LAYER_Unknown || !place.point.Rellenado() ||
            (job.zone.filled && !job.zone.Punto_Interior(place.point))) {
            // Blank lines are passed over silently. All others are counted, including places
            // outside the zone, but only the first is kept as the example in the warning.
            if (line.strlen() && !leftOut++) firstLeftOut = line;
            continue;
        }
        TPolilineaCoords& feature = places.NewFeature();
        place.name.SetCodepage(job.codepage ? job.codepage : kEightBitPage, DString().GetCodepage());
        feature.tipo = POLIL__PUNTO, feature.capa_id = layer, feature.nombre = place.name;
        feature.AddVertex(place.point);
    }
    places.Crea_Rects();
    if (leftOut)
        WarnJob(kLeftOutWarning, DString("Couldn't add line : ") << firstLeftOut << " (" << leftOut << ")");
}
