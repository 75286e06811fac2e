// The methods of maps.
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "geocoding/TGeoCode.h"
#include "maps/element/TMapa.h"
#include "vectormaps/TMapaVectorial.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/export/ViewImages.h"
#include "view/script/BuiltIns.h"
#include "waypoints/TBalizas.h"

// Lets scripts read and change a map: its size, projection, vector layers, image and border. The
// methods reach it through three helpers that build on each other: Map only casts, Loaded also
// reads the image or vectors if they are absent, and Vectors also insists on vector data. Direct
// changes are reported with the script's Changed. Clear and AppendMap, which alter the set of
// lines, end in VectorsChanged, which rebuilds the rectangles first, then the map's extent, and
// only then reports. The table at the end ties script names to functions.
void VectorsChanged(Call call, TMapa& map) {
    call.script.Hold();
    map.GetMapaVectorialEd()->Crea_Rects(nullptr);
    map.Set_Extremos_Mapa_Vectorial();
    call.script.Changed(*map.GetMapaVectorialEd());
}

namespace {

// Loads nothing, so a method that uses only this must work on a map whose image or vectors have
// not been read.
TMapa& Map(Call call) { return call.Self<TMapa>(); }

// With its image or its vectors, which a map reads only when it needs them.
TMapa& Loaded(Call call) {
    // An empty map has nothing to read and is passed through, so a new map does not fail here. The
    // read itself is moved to the main thread, wherever the script is running.
    if (TMapa& map = Map(call); !map.BitsLoaded() && !map.Es_Vacio())
        call.script.OnMainThread([&] {
            if (DString error; !Map(call).LeeImagen(true, error, nullptr, nullptr)) call.Fail(error);
        });
    // Fetched again, as in the lambda above, so no reference is carried across the change of
    // thread.
    return Map(call);
}

// Never gives back a null reference: a map without vectors, such as a plain image, ends with
// kNoVectors. Callers can use the result unchecked.
TMapaVectorial& Vectors(Call call) {
    TMapaVectorial* vectors = Loaded(call).GetMapaVectorialEd();
    Verifica(vectors, kNoVectors);
    return *vectors;
}

// ---- Size and projection

TRectIGd Extent(Call call) {
    TRectIGd extent;
    Map(call).Get_Extension_Proy(extent);
    return extent;
}

void GetProjection(Call call) {
    DString text;
    Map(call).projection.Guarda_IMP(text);
    call.Return(text);
}

void Reproject(Call call) {
    const DString text = call.GetAsString(0);
    call.GetAsString(1);
    TProyeccion projection;
    TMapa& map = Loaded(call);
    DString ignored;
    // Both conditions are tested before anything is assigned, so a text that can't be parsed, or a
    // map without vectors, leaves the map as it was. The parser's own message is dropped for the
    // fixed one.
    Verifica(projection.Lee_IMP(text, ignored) && map.vectorMap, "Reproject no implementado!!!");
    map.projection = projection;
    map.vectorMap->Reproyecta(projection);
    // Must follow Reproyecta, since the extent is taken from the vectors in their new projection.
    map.Set_Extremos_Mapa_Vectorial();
    call.script.Changed(map);
}

// ---- Vector maps

void Clear(Call call) {
    // The view drops its references to each line while the lines still exist. After Vacia those
    // addresses would point to lines that are gone.
    for (TPolilineaCoords& line : Vectors(call).features.lineas)
        call.script.view.Cancela_Referencias_A(&line, false);
    Vectors(call).Vacia();
    VectorsChanged(call, Map(call));
}

void Polygon(Call call) {
    TCjtoPolilineasCoords& features = Vectors(call).features;
    const int i = call.GetAsInteger(0);
    // Indexes start at 0: with a PolygonCount of 3, the valid ones are 0, 1 and 2.
    Verifica(i >= 0 && i < features.Numero(), kOutOfRange);
    // The map's own handle goes along with the line, because the line lives inside the map's
    // features.
    call.Return(call.script.Handle(features[i], call.self.get()));
}

void CreateVectorLayer(Call call) {
    TMapaVectorial& vectors = Vectors(call);
    const int id = call.GetAsInteger(0);
    const DString name = call.GetAsString(1);
    // An id already in use is not an error: the layer keeps its old name, and no change is
    // reported.
    if (vectors.features.capas.Busca(id)) return;
    vectors.features.capas.AddLayer(id).nombre = name;
    call.script.Changed(vectors);
}

void SetLayerFile(Call call) {
    TMapaVectorial& vectors = Vectors(call);
    const TStringNomFitx file = call.GetAsFile(0);
    if (DString error; !vectors.Lee_VLAY(file, error)) {
        // Lee_VLAY can fail without giving a text; the message is then made here with the name of
        // the file.
        if (!error.strlen()) error.Dsprintf(PtrIdiomaDef->Mapas[20601], file.c_str());  // "... no layers."
        call.Fail(error);
    }
    call.script.Changed(vectors);
}

void AppendMap(Call call) {
    // The value BuscaId gives when there is no such layer. With INT_MIN, ids such as 0 or -1 can
    // still be told from a failed search.
    constexpr int kNone = INT_MIN;
    TMapaVectorial& vectors = Vectors(call);
    const TStringNomFitx file = call.GetAsFile(0);
    const int layer = vectors.features.capas.BuscaId(call.GetAsString(1), kNone);
    Verifica(layer != kNone, "Layer not found.");
    TMapa other;
    DString ignored;
    // The order matters: the file is opened into the local map, its contents are read, and only
    // then can its vectors be asked for.
    Verifica(ElemsIO.Abre_Elemento_Msg(other, file) && other.LeeImagen(true, ignored, nullptr, nullptr) &&
                 other.GetMapaVectorialEd(),
             "Error opening map");
    TCjtoPolilineasCoords& added = other.GetMapaVectorialEd()->features;
    // The lines get their new layer while still in the opened map. Doing this after Append would
    // mean picking them out from the lines the target already had.
    for (TPolilineaCoords& line : added.lineas) added.MoveToLayer(line, layer);
    vectors.features.Append(added);
    VectorsChanged(call, Map(call));
}

void CreateRoutingInfo(Call call) {
    // Called for its effects only: it loads the map and fails without vectors before the command
    // is started.
    Vectors(call);
    // Without any options the command would ask for them.
    call.script.EjecutaComandaPpal(CMD_BuildRoadNetwork, call.GetAsString(0) << " ", call.self.get());
}

void SaveAsMPVF(Call call) {
    // The table accepts any number of arguments for this method, so the count is checked here. The
    // second one, the options, may be left out.
    call.VerificaNumero(1, 2);
    const TStringNomFitx file = call.GetAsFile(0);
    const DString options = call.OptionalString(1);
    Verifica(file.es_extension("MPVF") || file.es_extension("VMAP"), "Map must convert to mpvf or vmap");
    TMapa& map = Loaded(call);
    Verifica(bool(map.vectorMap), "Map should be vectormap");
    SaveAs(call, map, file, options);
}

// ---- Images

void RotateImage(Call call) {
    // Scripts give degrees, the image code takes radians: 90 becomes about 1.5708.
    const double angle = call.GetAsDouble(0) * std::numbers::pi / 180;
    TMapa& map = Loaded(call);
    TDibIG turned;
    // The tests run from left to right, so a missing image is caught before it is used. The turned
    // copy is made apart, which leaves the map's image untouched if the turn fails.
    if (!map.image || map.image->EsDinamico() || !std::isfinite(angle) ||
        !turned.Copia_Girando(*map.image, angle, TColoresIG::Black, true, TColoresIG::Black))
        call.Fail("");
    map.image->Swap(turned);
    // Height may be negative, as in bitmaps stored from the top down, so -600 is kept as 600. The
    // size must be renewed after Swap, as a turn can change it.
    map.imageWidth = map.image->Width(), map.imageHeight = std::abs(map.image->Height());
    map.AplicaFiltros();
    call.script.Changed(map);
}

void ResizeImage(Call call) {
    const int width = call.GetAsInteger(0), height = call.GetAsInteger(1);
    if (DString error; !Loaded(call).ResizeImage(width, height, true, error))
        call.Fail(DString("Error in mapa->ResizeImage ") << error);
    call.script.Changed(Map(call));
}

void CreateSubMap(Call call) {
    const TRectCoord area = call.DegreesWgs84(0);
    TMapa& whole = Loaded(call);
    Verifica(bool(whole.vectorMap), kNoVectors);
    // The script owns the new map before it is filled, so nothing has to be freed here if the work
    // fails.
    const HandlePtr part = call.script.Adopt(std::make_unique<TMapa>());
    call.Slowly([&](DString& error) {
        // Set beforehand, since CrearSubmapaSelect is given no error text to fill.
        error = "Error in CreateSubMap";
        return call.script.view.Datos().CrearSubmapaSelect(&whole, static_cast<TMapa&>(*part->own), area,
                                                           false, call.script.monitor);
    });
    call.Return(part);
}

void WriteTile(Call call) {
    const DString request = call.GetAsString(0);
    const TStringNomFitx file = call.GetAsFile(1);
    if (DString error; !CreateTileWMS(Loaded(call), request, file, error)) call.Fail(error);
}

void CreateBorderPolygonDegreesStr(Call call) {
    TMapa& map = Map(call);
    if (!map.zoneCoords->CreatePolygonDegreesStr(call.GetAsString(0))) call.Fail("");
    // Set only after the text was accepted; a refused polygon does not mark the zone as explicit.
    map.explicitZone = true;
    map.ZonaUtil_a_BMP();
    call.script.Changed(map);
}

void GeoCode_To_Coord(Call call) {
    TGeoCode address;
    address.Lee_StrParams(call.GetAsString(0));
    VectorP<TGeoCode> found(1, 1);
    DString ignored;
    // The ways are tried in the order of the list. Once one has found a place, the remaining
    // rounds do nothing, so the first success wins.
    for (const int how : kWaysToFindStreets)
        if (!found.Numero())
            Loaded(call).Geocode_a_Coords(address, found, SEARCH_Place | how, 1, ignored, TPuntoCoord());
    Verifica(found.Numero(), "GeoCode Not found!");
    TPuntoCoord place = found[0].position;
    // Replaces whatever altitude the search gave, so the script gets a position without one.
    place.alt = TBaliza::kNoAltitude;
    call.Return(NewCoordinate(place));
}

constexpr int kAny = BuiltIn::kAny;
// ProjTop and ProjBottom are crossed: an extent with top 100 and bottom 500 gives 500 for ProjTop
// and 100 for ProjBottom, while ProjRect passes the rectangle on as it is. PixelWidth and
// PixelHeight go through Loaded, so merely asking for a size can read the map.
constexpr BuiltIn kMap[] = {
    {"PixelWidth", kAny, [](Call call) { call.Return(Loaded(call).imageWidth); }},
    {"PixelHeight", kAny, [](Call call) { call.Return(Loaded(call).imageHeight); }},
    {"ProjLeft", 0, [](Call call) { call.Return(Extent(call).left); }},
    {"ProjRight", 0, [](Call call) { call.Return(Extent(call).right); }},
    {"ProjTop", 0, [](Call call) { call.Return(Extent(call).bottom); }},  // scripts rely on these two
    {"ProjBottom", 0, [](Call call) { call.Return(Extent(call).top); }},
    {"ProjRect", 0, [](Call call) { call.Return(NewRectangle(Extent(call))); }},
    {"GetProjection", kAny, GetProjection},
    {"Reproject", 2, Reproject, BuiltIn::Main},
    {"scale", kAny, [](Call call) { call.Return(Map(call).Escala_Mpix()); }},
    {"Contains", 1, [](Call call) { call.Return(Map(call).Punto_Interior(call.GetAsCoord(0), 0)); }},
    {"Clear", 0, Clear, BuiltIn::Main},
    {"PolygonCount", 0, [](Call call) { call.Return(Vectors(call).features.Numero()); }},
    {"Polygon", 1, Polygon},
    {"CreateVectorLayer", 2, CreateVectorLayer},
    {"SetLayerFile", 1, SetLayerFile, BuiltIn::Main},
    {"AppendMap", 2, AppendMap, BuiltIn::Main},
    {"CreateRoutingInfo", 1, CreateRoutingInfo},
    {"SaveAsMPVF", kAny, SaveAsMPVF},
    {"RotateImage", 1, RotateImage, BuiltIn::Main},
    {"ResizeImage", 2, ResizeImage, BuiltIn::Main},
    {"MoveCalibration", 2, [](Call call) { call.GetAsDouble(0), call.GetAsDouble(1); }},
    {"CreateSubMap", 4, CreateSubMap},
    {"CreateTileWMS", 2, WriteTile, BuiltIn::Main},
    {"CreateBorderPolygonDegreesStr", 1, CreateBorderPolygonDegreesStr},
    {"GeoCode_To_Coord", 1, GeoCode_To_Coord, BuiltIn::Main},
    {"GenerateRandomGeocode", kAny, WithoutEffect},
    {"SetDefaultCopyrigh", kAny, WithoutEffect},
};

}  // namespace

BuiltIns MapMethods() { return kMap; }
