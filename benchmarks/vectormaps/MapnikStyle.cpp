/*
 * Turns a set of features into input for Mapnik. WriteShapes projects them and sorts them into
 * shapefiles by layer and kind, with the name as attribute; WriteStyle writes XML whose layers
 * point to those files. Both get the file names from FileOf, and WriteStyle learns what a layer
 * holds by testing which files exist, so WriteShapes has to run first with the same folder and
 * set.
 */
#include "MapnikStyle.h"

#include <shapefil.h>

#include <filesystem>
#include <fstream>
#include <map>

#include "geo/projections/TProyeccion.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

// The values index kKindNames, so both have to keep the same order.
enum Kind { Areas, Lines, Points };
constexpr const char* kKindNames[] = {"areas", "lines", "points"};
constexpr int kThinCasing = 6, kThickCasing = 7, kHollowBrush = 1, kNarrowestCased = 3, kNarrowestNamed = 7;

// A single vertex makes a point whatever the type of the feature says.
Kind KindOf(const TPolilineaCoords& feature) {
    return feature.Vertices().size() == 1 ? Points : feature.tipo == POLIL__POLIGONO ? Areas : Lines;
}

// Without extension, as in 12lines for the lines of layer 12, because several files with different
// endings share the name.
std::string FileOf(const std::string& folder, int layer, Kind kind) {
    return folder + "/" + std::to_string(layer) + kKindNames[kind];
}

std::string Hex(TColorIG colour) {
    return DString().Dsprintf("#%02x%02x%02x", colour.Red(), colour.Green(), colour.Blue()).c_str();
}

// A shapefile and its attribute table, open together. The destructor closes both handles, so
// copying is forbidden: a copy would close them twice.
class Shapes {
public:
    Shapes(const std::string& file, Kind kind)
        : shapes_(SHPCreate(file.c_str(), kind == Areas   ? SHPT_POLYGON
                                          : kind == Lines ? SHPT_ARC
                                                          : SHPT_POINT)),
          table_(DBFCreate(file.c_str())) {
        DBFAddField(table_, "name", FTString, 80, 0);
    }
    ~Shapes() { SHPClose(shapes_), DBFClose(table_); }
    Shapes(const Shapes&) = delete;

    void Add(const TPolilineaCoords& feature, const TProyeccion& projection) {
        std::vector<vector2D> places(feature.Vertices().size());
        // A feature that can't be projected gets neither shape nor row, so the two files stay in
        // step.
        if (!projection.Coords_a_Proyeccion(feature.Vertices(), places, -1)) return;
        std::vector<double> x, y;
        std::vector<int> starts;
        // All rings go one after another into x and y, and starts holds where each begins. Closed
        // ones repeat their first vertex, as polygons in a shapefile must: closed rings of 4 and 3
        // vertices give starts 0 and 5 and 9 points.
        feature.ForEachRing([&](int first, int count) {
            starts.push_back(int(x.size()));
            for (int i = first; i < first + count; i++) x.push_back(places[i].x), y.push_back(places[i].y);
            if (feature.IsClosedKind()) x.push_back(places[first].x), y.push_back(places[first].y);
        });
        SHPObject* shape = SHPCreateObject(shapes_->nShapeType, -1, int(starts.size()), starts.data(),
                                           nullptr, int(x.size()), x.data(), y.data(), nullptr, nullptr);
        // An index of -1 appends, and the number returned is used as the row, which ties the name
        // to its shape.
        const int row = SHPWriteObject(shapes_, -1, shape);
        SHPDestroyObject(shape);
        // The name is cut at the first bar: "Main Street|B1" is written as "Main Street". Without
        // a bar it stays whole.
        DBFWriteStringAttribute(
            table_, row, 0,
            std::string(feature.nombre.View().substr(0, feature.nombre.View().find('|'))).c_str());
    }

private:
    SHPHandle shapes_;
    DBFHandle table_;
};

}  // namespace

void WriteShapes(const TCjtoPolilineasCoords& set, const TProyeccion& projection, const std::string& folder) {
    std::map<std::pair<int, Kind>, std::unique_ptr<Shapes>> files;
    for (const TPolilineaCoords& feature : set.lineas) {
        if (feature.Vertices().empty()) continue;
        auto& file = files[{feature.capa_id, KindOf(feature)}];
        if (!file)
            file =
                std::make_unique<Shapes>(FileOf(folder, feature.capa_id, KindOf(feature)), KindOf(feature));
        file->Add(feature, projection);
    }
    // Closes the files, which completes them on disk, before shapeindex reads them.
    files.clear();
    if (std::system(("cd " + folder + " && shapeindex *.shp >/dev/null 2>&1").c_str()))
        throw std::runtime_error("shapeindex failed");
}

// Layers are gathered in separate strings by what they draw, and the order in which these are
// joined at the end is the order of painting.
std::string WriteStyle(const TCjtoPolilineasCoords& set, double metresPerPixel, const std::string& folder) {
    std::string styles, below, areas, lines, casings, insides, points, towns, streets, places;
    int number = 0;
    // Adds a style and a layer that uses it. The running number gives each pair its own name,
    // since one map layer may need several.
    const auto add = [&](std::string& layers, int id, Kind kind, const std::string& symbolizer) {
        const std::string name = "s" + std::to_string(number++);
        styles += "<Style name='" + name + "'><Rule>" + symbolizer + "</Rule></Style>\n";
        layers += "<Layer name='" + name + "' srs='epsg:32632'><StyleName>" + name +
                  "</StyleName><Datasource><Parameter name='type'>shape</Parameter><Parameter name='file'>" +
                  FileOf(folder, id, kind) + "</Parameter></Datasource></Layer>\n";
    };
    const auto line = [](TColorIG colour, int width, const char* cap = "round") {
        return "<LineSymbolizer stroke='" + Hex(colour) + "' stroke-width='" + std::to_string(width) +
               "' stroke-linecap='" + cap + "' stroke-linejoin='round'/>";
    };
    const auto text = [](int size, const char* more) {
        return "<TextSymbolizer face-name='DejaVu Sans Book' size='" + std::to_string(size) +
               "' fill='#222222' halo-fill='white' halo-radius='1' " + more + ">[name]</TextSymbolizer>";
    };
    set.capas.ForEachLayer([&](const TCapaPolilineas& layer) {
        if (!layer.EsPintable(float(metresPerPixel), 0)) return;
        const TAttrLines& look = *layer.AttrLines();
        const int id = layer.idcapa;
        const auto exists = [&](Kind kind) {
            return std::filesystem::exists(FileOf(folder, id, kind) + ".shp");
        };
        const TColorIG stroke = TAttrLines::IsSet(look.color) ? look.color : TColoresIG::Black,
                       fill = TAttrLines::IsSet(look.color_relleno) ? look.color_relleno : TColoresIG::White;
        if (exists(Areas)) {
            std::string symbolizer;
            // An alpha from 1 to 254 becomes a fraction, 128 giving about 0.5; 0 and 255 both mean
            // opaque.
            if (look.FillStyle() != kHollowBrush)
                symbolizer = "<PolygonSymbolizer fill='" + Hex(fill) + "' fill-opacity='" +
                             std::to_string(look.alfa > 0 && look.alfa < 255 ? look.alfa / 255.0 : 1) + "'/>";
            // An outline in the colour of the fill is left out, unless there is no fill.
            if (look.ancho_pix > 0 && (symbolizer.empty() || stroke != fill))
                symbolizer += line(stroke, look.ancho_pix);
            add(areas, id, Areas, symbolizer);
        }
        if (exists(Lines)) {
            // The largest of the width on the ground, the width in pixels and 1. With 20 metres
            // and 2 pixels it is 4 at 5 metres a pixel, and 2 at 30, where the ground width drops
            // to 0.
            const int width = std::max({int(look.ancho_metros / metresPerPixel), look.ancho_pix, 1});
            const bool cased = look.estilo_linea == kThinCasing || look.estilo_linea == kThickCasing;
            // A cased line is a wide stroke with a narrower one over it. All casings are painted
            // before all insides, so roads join at crossings without an edge between them. From 3
            // pixels up a thin casing leaves at least 1 for the inside.
            if (cased && width >= kNarrowestCased) {
                add(casings, id, Lines, line(stroke, width));
                add(insides, id, Lines,
                    line(fill, look.estilo_linea == kThinCasing ? width - 2 : std::max(width / 4, 1)));
            } else {
                // Once a casing exists, plain lines go with the insides, or they would end up
                // under the casings of earlier layers. A cased line too narrow for two strokes
                // takes its fill colour, except white, which wouldn't show on the background.
                add(casings.empty() ? lines : insides, id, Lines,
                    line(cased && fill != TColoresIG::White ? fill : stroke, width));
            }
            // Text grows with the road within limits: a width of 12 gives size 9, 24 gives 12, and
            // from 27 on it stays at 13.
            if (width >= kNarrowestNamed)
                add(streets, id, Lines,
                    text(std::clamp(width * 2 / 3, 12, 18) * 3 / 4,
                         "placement='line' max-char-angle-delta='30' spacing='300'"));
        }
        if (exists(Points)) {
            const std::string icon =
                folder + "/icons/" + TStringNomFitx(layer.fitx_icono).nom_fitx_sinext().c_str() + ".png";
            const bool drawn = layer.fitx_icono.strlen() && std::filesystem::exists(icon);
            if (drawn)
                add(points, id, Points,
                    "<PointSymbolizer allow-overlap='true' ignore-placement='true' file='" + icon + "'/>");
            // Mapnik drops a label that collides with one already placed, so names without an
            // icon, painted first, win over street names, and those over names beside icons.
            if (layer.etiquetar)
                add(drawn ? places : towns, id, Points, text(10, "dx='10' horizontal-alignment='right'"));
        }
    });
    const std::string file = folder + "/style.xml";
    // The stream is a temporary, closed at the end of this statement, so the file is complete when
    // its name is returned.
    std::ofstream(file) << "<Map srs='epsg:32632' background-color='white'>\n"
                        << styles << areas << lines << casings << insides << points << towns << streets
                        << places << "</Map>";
    return file;
}
