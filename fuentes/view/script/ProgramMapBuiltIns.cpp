// The built-ins of "VarnoGPS" for maps, elevation models and routes, and the creator of vector maps.
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/filetypes/FileTypes.h"
#include "geo/index/QuadKeys.h"
#include "geocoding/TGeoCode.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "maps/rmap/TVisorVarnoGPSFormat.h"
#include "script/TMapFactoryUtils.h"
#include "vectormaps/writer/TMapaVectorialFastCreator.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/commands/CommandFields.h"
#include "view/navigation/RoadRequests.h"
#include "view/script/BuiltIns.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Fixed notation, never an exponent: 2.5 with 6 decimals becomes "2.500000".
DString Decimals(double number, int decimals) { return DString().Dsprintf("%.*f", decimals, number); }

// ---- Maps and elevation models

void OpenMapsRectProj(Call call) {
    const TRectIGd edges = call.Edges(0);
    TRectCoord area;
    // The edges are in the script's projection and datum, while the map index is searched by a
    // TRectCoord. A failed conversion shows in area.filled, so the check has to come before the
    // search.
    area.Importa_Rect(edges, call.script.Projection(), call.script.datum);
    Verifica(area.filled, "Error in ProyCS->Proyeccion_a_Coords");
    TVisor_VarnoGPS& view = call.script.view;
    VectorP<TMapa> found(10, 10, false);
    view.Datos().Mapas().mapIndex->Busca_Lista_Mapas_Rect(area, found);
    VectorS<TStringNomFitx> names;
    for (const TMapa& map : found) names.Anyade(map.nombre);
    if (names.Numero()) view.Abre_Archivos(names, nullptr, OPEN_KeepView, TA_None, "/norecent");
    // This is how many maps the index found, not how many opened; with none found, nothing is
    // opened and the script gets 0.
    call.Return(names.Numero());
}

void UnifyMaps(Call call) {
    // Positions of the arguments, which are also the order of the fields in the command's text:
    // Corners is 5, so Mode is 9 and Count is 13.
    enum { File, Format, Scale, Margin, Flag, Corners, Mode = Corners + 4, Text, Quality, Track, Count };
    constexpr int kDecimals = 6;
    call.VerificaNumero(Corners, INT_MAX);
    DString param = JoinedFields(
        {call.GetAsString(File), call.GetAsString(Format), Decimals(call.GetAsDouble(Scale), kDecimals),
         Decimals(call.GetAsDouble(Margin), kDecimals), call.GetAsInteger(Flag) ? "1" : "0"});
    // The four corners count only as a set: with 5 to 8 arguments the loop never runs and the
    // command gets the first five fields alone. With 11 arguments it adds positions 5 to 10, and
    // whatever lies past position 12 is ignored. The command takes text, so the Track object is
    // sent as its element number.
    for (int i = Corners; call.Numero() >= Mode && i < std::min<int>(call.Numero(), Count); i++) {
        param << kFieldSeparator;
        if (i < Mode)
            param << Decimals(call.GetAsDouble(i), kDecimals);
        else if (i == Text)
            param << call.GetAsString(i);
        else
            param << (i == Track ? int(NumberOfElement(&call.GetAsObject(i))) : call.GetAsInteger(i));
    }
    call.Return(call.script.EjecutaComandaPpal(CMD_JoinMaps, param));
}

void UnifyDems(Call call) {
    enum { File, Corners, Mode = Corners + 4 };
    constexpr int kDecimals = 15;
    call.VerificaNumero(1, INT_MAX);
    DString param = call.GetAsString(File) << kFieldSeparator;
    // Two to four arguments fall short of a full set of corners, so only the file is sent. With
    // five, the text holds the file, the four corners and a 0.
    if (call.Numero() >= Mode) {
        for (int i = Corners; i < Mode; i++)
            param << Decimals(call.GetAsDouble(i), kDecimals) << kFieldSeparator;
        param << 0;  // no reply number: the command's errors reach the script anyway
    }
    // More than five arguments means that the branch above ran too, so this value always follows
    // the 0, as the seventh field.
    if (call.Numero() > Mode) param << kFieldSeparator << call.GetAsInteger(Mode);
    call.Return(call.script.EjecutaComandaPpal(CMD_JoinElevationModels, param));
}

void Compress4to1(Call call) {
    const TStringNomFitx inputs[] = {call.GetAsFile(0), call.GetAsFile(1), call.GetAsFile(2),
                                     call.GetAsFile(3)};
    const TStringNomFitx output = call.GetAsFile(4);
    call.Slowly(
        [&](DString& error) { return TVisorVarnoGPSFormat::Script_Compress4to1(inputs, output, error); });
}

void ImportMap(Call call) {
    call.Return(call.script.EjecutaComandaPpal(
        CMD_ImportMap,
        JoinedFields({call.GetAsString(0), call.GetAsString(1), call.GetAsString(2), call.GetAsString(3)})));
}

void CompileSymbolsZip(Call call) {
    if (DString error; !CacheBMP->CompilaZIP(call.GetAsFile(0), error)) call.Fail(error);
}

void DownloadPlugIn(Call call) {
    call.GetAsString(0), call.GetAsInteger(1);
    call.Fail("DownloadPlugIn is not available in this program");
}

void LandAltitude(Call call) {
    constexpr float kUnknown = -9999;
    call.Return(call.script.view.Datos().Altura_Suelo(call.GetAsCoord(0), true, kUnknown));
}

void CreateSpecificVXML(Call call) {
    const TStringNomFitx input = call.GetAsFile(0), output = call.GetAsFile(1);
    const DString root = call.GetAsString(2), platforms = call.GetAsString(3);
    call.Slowly([&](DString& error) {
        return TMapFactoryUtils::CreateSpecificVXML(input, output, root, platforms, error);
    });
}

// ---- A vector map, cell by cell

class MapCreator : public TElementoGPS {
public:
    // Being an element lets the script adopt a half-written map as it does a route, and lets the
    // methods find it again through Self.
    MapCreator() : TElementoGPS(OBJ_VectorMap, nullptr) {}
    // Stays in use across calls: CreateNewVMAP sets it up, AddCell adds to it and EndCreate closes
    // it.
    TMapaVectorialFastCreator writer;
};

void CreateNewVMAP(Call call) {
    const TStringNomFitx file = call.GetAsFile(0);
    const TRectIGd edges = call.GetAsRectangle(1);
    const DString projectionText = call.GetAsString(2), levels = call.GetAsString(3),
                  layers = call.GetAsString(4);
    TProyeccion projection;
    DString error;
    if (!projection.Lee_IMP(projectionText, error)) call.Fail(error);
    TRectCoord area;
    // The edges are taken in the projection just read from the arguments, not in the script's own;
    // the datum is still the script's.
    area.Importa_Rect(edges, projection, call.script.datum);
    TParamsCreateVect params;
    params.Lee_Str(levels);
    auto creator = std::make_unique<MapCreator>();
    // Crea does not take the layers as an argument, so the writer must have them before it is
    // called.
    creator->writer.layers.Lee_vlay_Str(layers);
    if (!creator->writer.Crea(file, area, projection, error, params)) call.Fail(error);
    // Until here the unique_ptr owns the creator, so an exception on the way destroys it and the
    // script gets no object.
    call.Return(call.script.Adopt(std::move(creator)));
}

void AddCell(Call call) {
    const int level = call.GetAsInteger(0), row = call.GetAsInteger(1), column = call.GetAsInteger(2);
    const TStringNomFitx first = call.GetAsFile(3), second = call.GetAsFile(4);
    TMapaVectorialFastCreator& writer = call.Self<MapCreator>().writer;
    call.Slowly([&](DString& error) { return writer.AddCellMPV(level, row, column, first, second, error); });
}

void EndCreate(Call call) {
    TMapaVectorialFastCreator& writer = call.Self<MapCreator>().writer;
    call.Slowly([&](DString& error) { return writer.Cierra(call.script.monitor, error); });
    // Comes last because writer is a reference into the creator, which must still be there while
    // Cierra works.
    call.self->own = nullptr;
}

// ---- Keys of tiles

void KeyToRectangle(Call call) {
    TRectIGd square;
    QuadTreeStr_to_Rect(call.GetAsString(0), square);
    call.Return(NewRectangle(square));
}

void PointToKey(Call call) {
    constexpr int kLongest = 64;
    // Keeps the length of the key between 0 and 64: -3 becomes 0, and 100 becomes 64.
    const int length = std::clamp(call.GetAsInteger(0), 0, kLongest);
    DString key;
    CoordM_to_QuadTreeStr(length, {call.GetAsDouble(1), call.GetAsDouble(2)}, key);
    call.Return(key);
}

// ---- Routes

void CreateRouteRouting(Call call) {
    constexpr int kDetailedLegs = 3000;
    // CoordPtr can give null, so both pointers are checked before the positions are copied from
    // them.
    const TPuntoCoord *start = call.GetAsObject(0).CoordPtr(-1), *end = call.GetAsObject(1).CoordPtr(-1);
    Verifica(start && end, "Error reading coordinates of objects");
    TGeoCode from, to;
    from.position = *start, to.position = *end;
    auto route = std::make_unique<TRuta>();
    Verifica(Crea_Ruta_Routing(call.script.view, from, to, *route, kDetailedLegs),
             "Error creating the route");
    call.Return(call.script.Adopt(std::move(route)));
}

void VerifyRouteRouting(Call call) {
    constexpr float kAnyHeading = -1;
    auto* const route = dynamic_cast<TRuta*>(&call.GetAsObject(0));
    Verifica(route, "Error reading route parameter.");
    Verifica(Verifica_Ruta_Routing(call.script.view, *route, kAnyHeading), "Error verifying the route");
}

// The functions read their arguments by index, so the number in a row must cover the highest one:
// Compress4to1 reads 0 to 4 and has 5. Under kAny the function has to look at the count itself. No
// function that calls Slowly or EjecutaComandaPpal is marked Main; keep to that when adding rows.
constexpr BuiltIn kRows[] = {
    {"OpenMapsRectProj", 4, OpenMapsRectProj, BuiltIn::Main},
    {"UnifyMaps", BuiltIn::kAny, UnifyMaps},
    {"UnifyDems", BuiltIn::kAny, UnifyDems},
    {"Compress4to1", 5, Compress4to1},
    {"ImportMap", 4, ImportMap},
    {"CompileSymbolsZip", 1, CompileSymbolsZip, BuiltIn::Main},
    {"DownloadPlugIn", 2, DownloadPlugIn},
    {"LandAltitude", 1, LandAltitude, BuiltIn::Main},
    {"NewVectorMap", 1,
     [](Call call) { call.Return(call.script.EjecutaComandaPpal(CMD_NewVectorMap, call.GetAsString(0))); }},
    {"CreateNewVMAP", 5, CreateNewVMAP, BuiltIn::Main},
    {"CreateSpecificVXML", 4, CreateSpecificVXML},
    {"QuadTreeStr_to_Rect", 1, KeyToRectangle},
    {"CoordM_to_QuadTreeStr", 3, PointToKey},
    {"CreateRouteRouting", 2, CreateRouteRouting, BuiltIn::Main},
    {"VerifyRouteRouting", 1, VerifyRouteRouting, BuiltIn::Main},
};

constexpr BuiltIn kCreator[] = {{"AddCell", 5, AddCell}, {"EndCreate", 0, EndCreate}};

}  // namespace

BuiltIns ProgramMapBuiltIns() { return kRows; }
BuiltIns CreatorMethods() { return kCreator; }
