// Reading the working files as maps: their calibrations, the borders, and copies for who looks into a job.
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "mapimport/MapLayers.h"
#include "mapimport/SourceReader.h"
#include "mapimport/TMapImport.h"
#include "maps/element/TMapa.h"
#include "vectormaps/TMapaVectorial.h"

namespace {

// Serves when the formats folder has no default.imp. It has places for the map and the layer
// styles but none for a detailed border, which therefore needs a default.imp.
constexpr char kPlainCalibration[] =
    "VarnoGPS MAP "
    "File\r\n<Header>\r\nVersion=2\r\nVerVarnoGPS=6.33.n\r\nProjection=1,Lat/Long,\r\nCoordinates=1\r\n"
    "Datum=WGS "
    "84\r\n</Header>\r\n<Map>\r\nVectorMap=%Map%\r\nBitmapWidth=-1\r\nBitmapHeight=-1\r\n</"
    "Map>\r\n<Calibration>\r\n"
    "P0=-1.00000000,-1.00000000,A,0.00000000,0.00000000\r\nP1=-1.00000000,-1.00000000,A,0.00000000,0."
    "00000000\r\n"
    "</Calibration>\r\n%Vlay%";

// Each ring as lines of a size that searches bear.
void Explota_Poligonos(const TPolilineaCoords& feature, TCjtoPolilineasCoords& lines) {
    constexpr int kMostPoints = 3000;
    feature.ForEachRing([&](int first, int count) {
        // Neighbouring pieces share a vertex, so that the line has no gap: a ring of 7000 vertices
        // gives 0 to 2999, 2999 to 5998 and 5998 to 6999. The bound of count - 1 keeps a lone last
        // vertex from making a piece.
        for (int done = 0; done < count - 1; done += kMostPoints - 1) {
            TPolilineaCoords& line = lines.NewFeature();
            line.SetVertices(feature.Vertices().subspan(first + done, std::min(kMostPoints, count - done)));
            line.capa_id = feature.capa_id;
        }
    });
}

// Adds the stretches of the lines, last first, that lie on none of `known`, and those that do. Layer -1: a
// line's own.
void AddCut(TCjtoPolilineasCoords& lines, TCjtoPolilineasCoords& known, TCjtoPolilineasCoords& target,
            int offLayer, std::optional<int> alongLayer, TMonitorProc& monitor) {
    const auto projection = static_cast<unsigned short>(target.proyeccion.GetHandle());
    monitor.Start(lines.Numero());
    for (int i = lines.Numero() - 1; i >= 0; i--, Advance(monitor)) {
        // The stretches are gathered apart and added after the cut, because `known` and `target`
        // may be the same collection.
        TCjtoPolilineasCoords off, along;
        known.Recorta_Por_Polilineas_Nuevas(lines[i], off, along, projection);
        const auto add = [&](const TCjtoPolilineasCoords& stretches, int layer) {
            for (const TPolilineaCoords& stretch : stretches.lineas) {
                if (stretch.Vertices().size() < 2) continue;
                auto line = std::make_unique<TPolilineaCoords>();
                line->SetVertices(stretch.Vertices());
                line->capa_id = layer < 0 ? lines[i].capa_id : layer;
                line->Crea_Rects();
                target.Anyade(*line.release());
            }
        };
        // Without a layer for them, stretches along `known` are dropped.
        if (alongLayer) add(along, *alongLayer);
        add(off, offLayer);
    }
    target.Crea_Rects();
}

}  // namespace

TCjtoPolilineasCoords& FeaturesOf(TMapa& map) { return map.GetMapaVectorialEd()->features; }

// ---- Files

TStringNomFitx TMapImport::WorkFile(const DString& name, const char* extension) const {
    return Inside(workFolder, PlainFileName(name.View()) << '.' << extension);
}

TStringNomFitx TMapImport::LayersFile() const {
    return Inside(Inside(config_path, "vlay"), DString(layers) << ".vlay");
}

void TMapImport::Copy_File(const TStringNomFitx& from, const TStringNomFitx& to) {
    if (!TFitxUtils::Copy_File(from, to)) FailWriting(to);
}

void TMapImport::Crea_Archivo_IMP(const TStringNomFitx& impFile, const TStringNomFitx& mapFile) const {
    const auto read = [](const TStringNomFitx& file, DString& text, const char* failure) {
        if (!ReadText(file, text)) FailJob(DString(failure) << file);
    };
    DString text = kPlainCalibration, border, styles;
    // The template and the border are optional, but one that exists and can't be read fails the
    // job.
    if (const TStringNomFitx own = Inside(formatsFolder, "default.imp"); Exists(own))
        read(own, text, "Error opening default.imp file ");
    if (const TStringNomFitx file =
            Inside(Inside(config_path, "detailed_borders"), DString(mapDetailedBorder) << ".border");
        Exists(file))
        read(file, border, "Error reading map detailed border ");
    // With the plug-in's layers the place for styles is left empty, and Load takes the definition
    // from the source instead.
    if (!UsesPlugInLayers()) read(LayersFile(), styles, "Error opening layers file ");
    text.Sustituye("%DetailedBorders%", border);
    text.Sustituye("%Vlay%", styles);
    // The path goes in last, so that no other replacement can touch its text.
    text.Sustituye("%Map%", mapFile);
    WriteText(impFile, text);
}

TStringNomFitx TMapImport::Calibrated(const DString& name) const {
    const TStringNomFitx calibration = WorkFile(name, "imp");
    Crea_Archivo_IMP(calibration, WorkFile(name, GetMapExtension()));
    return calibration;
}

// ---- Maps

void TMapImport::Load(const TStringNomFitx& calibration, TCjtoPolilineasCoords& target, const Filter& keeps) {
    SourceReader source(calibration, *this);
    source.ForEach(monitor, [&](TPolilineaCoords& feature, int record) {
        // The feature is the reader's and is copied when kept. A filter may also gather what it
        // needs itself and return false, as the border makers do.
        if (keeps(source, feature, record)) target.NewFeature().CopyExactly(feature);
    });
    // Comes after the reading, which fills the set. The first source that brings layers defines
    // them for the job and later ones don't replace them; the same goes for the outline.
    if (UsesPlugInLayers() && !layerDefinition.TieneHijos()) layerDefinition = source.set.capas;
    if (!outline_ && source.outline.puntos.Numero())
        outline_ = std::make_unique<TPolilineaCoords>(source.outline);
    target.proyeccion = proyeccion;
    target.Crea_Rects();
}

void TMapImport::Anyade_POI_Credito(TCjtoPolilineasCoords& places) const {
    // Without a zone, the extent of the places themselves decides whether the credit lies within
    // the map.
    const TRectCoord& covered = zone.filled ? zone : places.extremos;
    if (!creditPlace.Rellenado() || !covered.filled || !covered.Punto_Interior(creditPlace)) return;
    TPolilineaCoords& credit = places.NewFeature();
    credit.tipo = POLIL__PUNTO, credit.capa_id = LAYER_Credit, credit.nombre = creditText;
    credit.AddVertex(creditPlace);
    // Rectangles made before lack the new place.
    places.Crea_Rects();
}

void TMapImport::Save_Mapa_Debug(TCjtoPolilineasCoords& features, const char* step) {
    if (!Has(JOB_SaveDebugMaps)) return;
    TMapaVectorial copy(nullptr);
    copy.datum = 0;
    copy.features.proyeccion = proyeccion;
    copy.features.capas = layerDefinition;
    copy.features.Append(features);
    copy.Crea_Rects(nullptr);
    DString ignored;
    // The result and the error text are left unread: a debug map that can't be saved doesn't fail
    // the job.
    copy.GravateComo(Inside(outputFolder, DString(nom_mapa) << '_' << step << ".mpv"), ignored, &monitor,
                     nullptr);
}

// ---- Borders

void TMapImport::AddOuterBorder(const char* name, TCjtoPolilineasCoords& borders, const Filter& isSea) {
    TCjtoPolilineasCoords land, sea;
    // The filter sorts the areas instead of choosing them. `sea` is also the target, so that Load
    // gives it the projection and the rectangles: it is the collection that the land's lines are
    // cut by.
    Load(Calibrated(name), sea, [&](SourceReader& source, TPolilineaCoords& area, int record) {
        Explota_Poligonos(area, isSea(source, area, record) ? sea : land);
        return false;
    });
    monitor.Process = "Incorporando A0 (separando costa y frontera)";
    borders.proyeccion = proyeccion;
    // Land edges that run along the sea become coast, the rest frontier; edges that only the sea
    // has add nothing.
    AddCut(land, sea, borders, LAYER_Frontier, LAYER_Coast, monitor);
}

void TMapImport::Anyade_Fronteras_SubZona(const DString& name, TCjtoPolilineasCoords& borders, int layer,
                                          const Filter& keeps) {
    TCjtoPolilineasCoords rings;
    Load(Calibrated(name), rings, [&](SourceReader& source, TPolilineaCoords& area, int record) {
        if ((!keeps || keeps(source, area, record)) &&
            (borderLayers.empty() || borderLayers.contains(area.capa_id)))
            Explota_Poligonos(area, rings);
        return false;
    });
    monitor.Process = DString("Incorporando fronteras ") << name;
    borders.proyeccion = proyeccion;
    // `borders` is both cut against and added to, and stretches along it are dropped. An edge that
    // an earlier call has drawn thus keeps its layer and isn't doubled, so the order of the calls
    // decides who owns a shared edge.
    AddCut(rings, borders, borders, layer, {}, monitor);
}
