// Makes the world map that is shown without a network, from the shapefiles of Natural Earth (public domain).
//
//     MakeWorldMap FOLDER_OF_SHAPEFILES DATA_FOLDER TARGET
#include <fstream>
#include <iostream>
#include <ranges>

#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "vectormaps/fast/MpvfFormat.h"
#include "vectormaps/paint/LayerStyles.h"
#include "vectormaps/writer/TMapaVectorialFastCreator.h"

namespace {

// Mercator stretches without limit towards the poles, so latitudes have to end before them.
// Longitudes stop just short of 180, where east and west meet.
constexpr double kHighestLatitude = 85.05, kHighestLongitude = 179.99999;
// Each level begins where the one before ends, so no scale falls between two.
constexpr TParamsCreateVectLevel kLevels[] = {{0, 1500, 64, 64},
                                              {1500, 4500, 27, 27},
                                              {4500, 13500, 9, 9},
                                              {13500, TParamsCreateVectLevel::kAllCoarser, 3, 3}};

// The order matters: `AddLayers` gives the fill option to all ids up to `Lakes`.
enum Layer : int {
    Sea = 1,
    Land,
    Lakes,
    Borders,
    Villages,
    Towns,
    LargeTowns,
    Cities,
    LargeCities,
    Metropolises
};

constexpr TColorIG Rgb(uint32_t rrggbb) { return {int(rrggbb >> 16), int(rrggbb >> 8), int(rrggbb)}; }

struct Look {
    Layer id;
    const char* names;
    uint32_t day, night;
    float farLimit = 0;  // metres per pixel; 0: none
    int lastRank = -1;   // of the places that it holds; the most important have 0
};
// Among the places, `lastRank` must fall from row to row, since `Make` searches from the end and
// takes the first row that fits. The 99 catches what the others leave; the -1 of the first four
// rows keeps places with ranks from 0 out of them.
constexpr Look kLooks[] = {
    {Sea, "Sea|Mar", 0xaad3e8, 0x16304a},
    {Land, "Land|Tierra", 0xf4f2ec, 0x262b32},
    {Lakes, "Lakes|Lagos", 0xaad3e8, 0x16304a},
    {Borders, "Borders|Fronteras", 0xb9a9b8, 0x66606e},
    {Villages, "Small towns|Poblaciones pequeñas", 0x66666e, 0xa0a4ac, 900, 99},
    {Towns, "Towns|Poblaciones", 0x66666e, 0xa0a4ac, 2000, 7},
    {LargeTowns, "Large towns|Poblaciones grandes", 0x55555c, 0xb0b4bc, 3500, 6},
    {Cities, "Cities|Ciudades", 0x44444c, 0xc0c4cc, 7000, 4},
    {LargeCities, "Large cities|Ciudades grandes", 0x44444c, 0xc0c4cc, 13000, 2},
    {Metropolises, "Metropolises|Metrópolis", 0x33333a, 0xd0d4dc, 0, 1},
};

std::string ReadAll(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) throw std::runtime_error("Cannot read " + path);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The texts of one column of a shapefile's table.
std::vector<DString> ReadColumn(const std::string& path, std::string_view column) {
    constexpr int kDescriptorSize = 32, kNameSize = 11, kWidthOffset = 16, kWesternCodepage = 1252;
    const std::string bytes = ReadAll(path + ".dbf");
    ByteReader in{std::string_view(bytes)};
    // The version and the date of the table come first, then the number of rows and the two sizes.
    in.Skip(4);
    const int rows = in.I32(), headerSize = in.U16(), rowSize = in.U16();
    // Each row begins with a byte that marks deleted rows, so the first column starts at 1.
    int offset = 1, width = 0;
    // The file's own header is as long as one descriptor, hence the start at 32. Each column
    // passed adds its width: behind columns of 10 and 4 characters the offset is 15.
    for (int at = kDescriptorSize;; at += kDescriptorSize, offset += width) {
        // The last byte of the header only ends the list of descriptors.
        if (at >= headerSize - 1 || !in.Seek(at)) throw std::runtime_error("A column is missing in " + path);
        const std::string_view name = in.PaddedText(kNameSize);
        in.Seek(at + kWidthOffset);
        width = in.U8();
        if (name == column) break;
    }
    std::vector<DString> texts;
    for (int row = 0; row < rows && in.Seek(headerSize + row * rowSize + offset); row++) {
        DString& text = texts.emplace_back(std::string(in.PaddedText(width)).c_str());
        text.Saca_Espacios_AntesDespues();
        // From the table's codepage to the one that a new `DString` has.
        text.SetCodepage(kWesternCodepage, DString().GetCodepage());
    }
    return texts;
}

TPuntoCoord Place(double longitude, double latitude) {
    TPuntoCoord place;
    // Callers may pass the whole world: (-180, -90) becomes (-179.99999, -85.05).
    place.SetDegrees(std::clamp(longitude, -kHighestLongitude, kHighestLongitude),
                     std::clamp(latitude, -kHighestLatitude, kHighestLatitude));
    return place;
}

// Calls visit(row, feature) for each shape. There are gaps between them: only the index tells where they are.
void ReadShapes(const std::string& path, const std::function<void(int, TPolilineaCoords&)>& visit) {
    constexpr int kHeaderSize = 100, kBoxSize = 32, kPointType = 1, kPolygonType = 5;
    const std::string bytes = ReadAll(path + ".shp");
    // Shapefiles mix byte orders: the index and the record headers are big-endian, the shapes
    // themselves little-endian.
    ByteReader in(std::string_view(bytes), std::endian::big);
    const std::string indexBytes = ReadAll(path + ".shx");
    ByteReader index(std::string_view(indexBytes), std::endian::big);
    // An index entry has 8 bytes, the offset and the length of a record; only the offset is used.
    for (int row = 0; index.Seek(kHeaderSize + 8 * row) && !index.AtEnd(); row++) {
        // An offset of 50 words is byte 100, and the length stands at 104.
        in.Seek(2 * int64_t{index.I32()} + 4);  // in words, and behind the record's number
        // The length is in words too. It is read before `Block` starts, so the block holds just
        // the shape, and its end is the end of the shape.
        ByteReader shape = in.Block(2 * int64_t{in.I32()});
        shape.SetOrder(std::endian::little);
        const int type = shape.I32();
        // An empty shape is skipped, but its row still counts, or the later shapes would get the
        // table texts of their neighbours.
        if (!type) continue;
        // A point has neither box nor parts in the file; it counts as one ring with one vertex.
        std::vector<int> counts{1};
        if (type != kPointType) {
            shape.Skip(kBoxSize);
            counts.resize(shape.Count(4));
            const int total = shape.I32();
            for (int& start : counts) start = shape.I32();
            // Turns the start of each ring into its length: 0, 5, 9 with a total of 12 become 5,
            // 4, 3. It must go upwards, as each step needs the next entry while it is still a
            // start.
            for (size_t i = 0; i < counts.size(); i++)
                counts[i] = (i + 1 < counts.size() ? counts[i + 1] : total) - counts[i];
        }
        TPolilineaCoords feature;
        feature.tipo = type == kPointType     ? POLIL__PUNTO
                       : type == kPolygonType ? POLIL__POLIGONO
                                              : POLIL__LINEA;
        // The rest is read as pairs of numbers, so the shapes must be flat ones, without heights
        // or measures.
        while (!shape.AtEnd()) {
            // Read into a variable first, because C++ doesn't fix the order in which two arguments
            // are evaluated.
            const double longitude = shape.F64();
            feature.AddVertex(Place(longitude, shape.F64()));
        }
        feature.SetRings(counts);
        visit(row, feature);
    }
}

void AddLayers(TCapasPolilineasMain& layers) {
    // The languages stand in the same order as the parts of `Look::names` between the "|".
    layers.idiomas.Lee_Header("English,Español");
    for (const Look& look : kLooks) {
        TCapaPolilineas& layer = layers.AddLayer(look.id);
        layer.nombre = layer.nombre_idiomas = look.names;
        layer.zoom_dist = look.farLimit;
        layer.attr_dia.color = layer.attr_dia.color_relleno = Rgb(look.day);
        layer.attr_noche.color = layer.attr_noche.color_relleno = Rgb(look.night);
        if (look.id <= Lakes) layer.opciones_relleno = LayerStyle::In3D;
    }
}

bool Make(const std::string& folder, const char* target, DString& error) {
    TParamsCreateVect params;
    params.version = Get_version_mapa_vect_fast();
    params.levels.assign(std::begin(kLevels), std::end(kLevels));
    params.description = "Made with Natural Earth";
    TProyeccion mercator;
    mercator.Set_Proyeccion(PROY_Mercator);

    TMapaVectorialFastCreator creator;
    AddLayers(creator.layers);
    creator.nominalScale = kLevels[0].highestScale;
    if (!creator.Crea(target, {Place(-180, -90), Place(180, 90)}, mercator, error, params)) return false;
    const TCjtoPolilineasCoords noSet;
    const auto add = [&](TPolilineaCoords& feature, int layer) {
        feature.capa_id = layer;
        creator.Anyade_Poly_a_MPVF(noSet, feature, 0, {}, error);
    };

    TPolilineaCoords sea;
    sea.tipo = POLIL__POLIGONO;
    // The first corner comes again at the end to close the ring; `Place` cuts the corners to the
    // same limits as the map's own.
    sea.SetVertices(
        std::array{Place(-180, -90), Place(-180, 90), Place(180, 90), Place(180, -90), Place(-180, -90)});
    add(sea, Sea);
    ReadShapes(folder + "/ne_10m_land", [&](int, TPolilineaCoords& feature) { add(feature, Land); });
    ReadShapes(folder + "/ne_10m_admin_0_boundary_lines_land",
               [&](int, TPolilineaCoords& feature) { add(feature, Borders); });

    const std::string waters = folder + "/ne_10m_ocean", places = folder + "/ne_10m_populated_places_simple";
    // Columns are read whole beforehand, since `ReadShapes` gives only a row number to find the
    // texts by.
    const std::vector<DString> lakeKinds = ReadColumn(waters, "featurec_2"),
                               names = ReadColumn(places, "name"), ranks = ReadColumn(places, "scalerank");
    ReadShapes(waters, [&](int row, TPolilineaCoords& feature) {
        // Only shapes with a text in this column become lakes; the sea is there already. `at`
        // throws if the table has fewer rows than there are shapes.
        if (lakeKinds.at(row).strlen()) add(feature, Lakes);
    });
    ReadShapes(places, [&](int row, TPolilineaCoords& feature) {
        feature.nombre = names.at(row);
        // From the most important layer down: rank 3 is above the limits 1 and 2 and fits 4, so
        // the place goes to `Cities`. Each place lands in one layer only.
        const auto fromTop = kLooks | std::views::reverse;
        add(feature, std::ranges::find_if(fromTop, [&](const Look& look) {
                         return ranks.at(row).atoi() <= look.lastRank;
                     })->id);
    });
    return creator.Cierra(nullptr, error);
}

}  // namespace

int main(int argc, char** argv) {
    // Three arguments and the program's name make 4. With the right count the text starts empty
    // and is left to the steps below.
    DString error = argc == 4 ? "" : "Usage: MakeWorldMap FOLDER_OF_SHAPEFILES DATA_FOLDER TARGET";
    try {
        if (argc == 4) {
            TStringNomFitx::SetFolders(argv[2], argv[2], "", "", "", "");
            // The chain stops at the first step that fails, and its text in `error` is printed.
            // Datums and projections are loaded before `Make`, which works with coordinates and
            // Mercator.
            if (TIdiomaDef::Init2(0, error) && Datums->Lee(error) && ListaProyecciones->Init(error) &&
                Make(argv[1], argv[3], error))
                return 0;
        }
    } catch (const std::exception& failure) {
        // Files that can't be read and missing columns or rows end up here, and are reported like
        // the other failures.
        error = failure.what();
    }
    std::cerr << error.c_str() << '\n';
    return 1;
}
