// The commands that write the view, or the maps, as an image.
#include "base/DecimalMark.h"
#include "base/ErrorTexts.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/FormFields.h"
#include "dialogs/TForm_InputDialog.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/lifetime/ElementLinks.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/element/TMapa.h"
#include "maps/mapfiles/ImageMapFile.h"
#include "maps/mapset/TCjtoCharts.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/commands/CommandFields.h"
#include "view/commands/Edits.h"
#include "view/export/ImageFile.h"
#include "view/export/TMarcosPaginasPrint.h"
#include "view/export/ViewImages.h"
#include "view/terrain/CameraGlide.h"

namespace {

using Maps = std::vector<TMapa*>;

// The text is made now and copied into the call, which runs later, when the caller's `file` may be
// gone.
void TellImage(TVisor_VarnoGPS& view, const TStringNomFitx& file) {
    const DString text = WithName(PtrIdiomaDef->Mapas[21912], file);  // "The image is in %s."
    // Before the warning that some tiles are missing, which is under way.
    view.Post([&view, text] { view.Tool<StatusTexts>().Tell(text, true); });
}

void Click_Command_Archivo_ExportarImagen(CommandCall& call) {
    TStringNomFitx file = call.param;
    if (!HasMapToDrawOn(call.view)) return;
    call.view.Tool<CameraGlide>().Finish();
    if (!*call.param) {
        file = DString(PtrIdiomaDef->Relieves[93]) << ".png";  // "view"
        // "Export the view as an image"
        if (!Get_Nombre_Archivo(TA_ImagenExportar, file, GNA_Guardar, PtrIdiomaDef->Relieves[92])) return;
    }
    DString error;
    ExportView(call.view, file, error) ? TellImage(call.view, file) : void(ShowMessage(error, MB_Error));
}

// ---- Maps as one calibrated image

// Hides the other maps for as long as it lives.
class OnlyMaps {
public:
    OnlyMaps(TCjtoCharts& all, const Maps& shown) {
        for (TMapa* map : all.DisplayOrder())
            if (map->bits.visible && !std::ranges::count(shown, map))
                hidden_.emplace_back(map)->bits.visible = false;
    }
    ~OnlyMaps() {
        for (TMapa* map : hidden_) map->bits.visible = true;
    }

private:
    Maps hidden_;
};

// The user's own, else those that came with the program.
Maps VisibleMaps(TCjtoCharts& all) {
    Maps maps = all.DisplayOrder();
    std::erase_if(maps, [](const TMapa* map) { return !map->bits.visible || map->placeholder; });
    // An elevation model doesn't count as a map of the user's own: with nothing else visible but
    // backdrops, those stay. The display order is kept, and JoinedMaps relies on it.
    if (std::ranges::any_of(maps, [](const TMapa* map) { return !map->backdrop && !map->Es_Dem(); }))
        std::erase_if(maps, [](const TMapa* map) { return map->backdrop; });
    return maps;
}

// It has an extent and a resolution that are worth keeping, unlike a map of the whole world.
bool IsBounded(const TMapa& map) {
    return !map.backdrop && !map.worldMap && map.ModoChartRemoto() != REMOTE_Zones;
}

void Include(std::optional<TRectIGd>& box, const TProyeccion& projection, const TPuntoCoord& place) {
    vector2D p;
    // A place that the projection can't take is left out. The first one makes a box of no size,
    // and a box left like that is refused by Crea_Imagen_Total.
    if (!projection.Coords_a_Proyeccion(place, p, -1)) return;
    if (!box) box.emplace(p, p);
    box->Crece_Incluyendo(p.x, p.y);
}

// What its outline leaves of the image, in whole pixels.
void IncludeOutline(std::optional<TRectIGd>& box, const TProyeccion& projection, const TMapa& map) {
    const auto corner = [&](int i) {
        // The index wraps, so the last corner's neighbour is the first. A corner outside the image
        // is drawn to its edge: (-12.4, 300.6) becomes (0, 301).
        const vector2D& p = map.zonePixels[i % map.zonePixels.Numero()];
        return vector2D(std::round(std::clamp<double>(p.x, 0, map.imageWidth)),
                        std::round(std::clamp<double>(p.y, 0, map.imageHeight)));
    };
    // The middle of each side goes in too, since a side that is straight in the image may bulge
    // beyond its corners in the sheet's projection.
    for (int i = 0; i < map.zonePixels.Numero(); i++)
        for (const vector2D& pixel : {corner(i), (corner(i) + corner(i + 1)) / 2})
            if (TPuntoCoord place; map.bitmap_a_Coord(pixel, place)) Include(box, projection, place);
}

// A map in the sheet's own projection gives its exact edges, so that its pixels stay as they are.
void Include(std::optional<TRectIGd>& box, const TProyeccion& projection, TMapa& map) {
    // Takes the first source that the map can offer: its outline, else the image's corners and
    // side middles, else the corners of its extent. A map with none of these adds nothing to the
    // box.
    TPuntoCoord corners[4], middles[4];
    TRectCoord extent;
    if (map.image && map.explicitZone && map.zonePixels.Numero()) return IncludeOutline(box, projection, map);
    if (map.image && map.Calcula_extremos(corners) && map.Calcula_extremos_centro(middles)) {
        for (const TPuntoCoord& middle : middles) Include(box, projection, middle);
    } else if (map.Incre_Extremos(extent) && extent.filled) {
        extent.Exporta_Perimetro(corners);
    } else {
        return;
    }
    for (const TPuntoCoord& corner : corners) Include(box, projection, corner);
}

// Pixels for a metre of the plane; 0 without an image.
double ResolutionOf(const TMapa& map, const TProyeccion& projection) {
    TPuntoCoord left, right;
    vector2D a, b;
    // Measured along the middle row, from edge to edge: 5,000 pixels over 10,000 m give 0.5. The
    // projection has to be in metres, which JoinedMaps sets before calling.
    const double row = map.imageHeight / 2.0;
    if (!map.image || !map.bitmap_a_Coord({0, row}, left) ||
        !map.bitmap_a_Coord({double(map.imageWidth), row}, right) ||
        !projection.Coords_a_Proyeccion(left, a, -1) || !projection.Coords_a_Proyeccion(right, b, -1))
        return 0;
    // At least 1 m, so that edges that fall together don't lead to a division by zero.
    return map.imageWidth / std::max(distancia(a, b), 1.0);
}

// What is to be written. Where web or world maps tell no extent or resolution, the view's are taken; of
// empty maps there is nothing.
struct JoinedMaps {
    JoinedMaps(TVisor_VarnoGPS& view, Maps shown, const TProyeccion& wanted)
        : maps(std::move(shown)), projection(wanted) {
        // Set on its own copy, before a box or scale is measured in it; the caller's projection
        // keeps its unit.
        projection.SetUnidadMetros(true);
        std::optional<TRectIGd> all;
        for (TMapa* map : maps) {
            if (!IsBounded(*map) || (map->Es_Dem() && all)) continue;  // elevation models come last
            Include(all, projection, *map);
            // The finest map decides: with 0.5 and 2 pixels per metre the sheet gets 2.
            scale = std::max(scale, ResolutionOf(*map, projection));
        }
        // Bounded maps that gave no extent are empty, and the view's area must not stand in for
        // them. With no maps at all it does.
        const bool allEmpty = !all && !maps.empty() &&
                              std::ranges::all_of(maps, [](const TMapa* map) { return IsBounded(*map); });
        if (TRectCoord seen; !all && !allEmpty && view.Obten_Rect_Pantalla(seen)) SetArea(seen);
        if (all) box = *all;
        if (!(scale > 0)) scale = view.idc.Escala();
    }
    void SetArea(const TRectCoord& area) { projection.Coords_a_Proyeccion(area, box, -1); }
    // Ground metres for one metre of the plane, at the centre of the box, which has to be set by
    // then. Divided by the scale it gives metres per pixel: 0.65 / 0.5 = 1.3.
    double GroundMetres() const { return GroundScale(projection, box.Centro()).y; }

    Maps maps;
    TProyeccion projection;
    TRectIGd box;
    double scale = 0;
};

bool AskMapFile(const CommandCall& call, const DString& proposed, TStringNomFitx& file) {
    file = proposed;
    ESubtipoArchivo format = ST_RMAP;
    return Get_Nombre_Archivo(TA_MapasRaster, file, GNA_Guardar, TitleOf(call), nullptr, nullptr, &format);
}

bool AskResolution(JoinedMaps& joined) {
    const Sheet usual = Sheet::Covering(joined.projection, joined.box, joined.scale);
    const double usualMetres = joined.GroundMetres() / joined.scale;
    // From 1,000 on in whole metres, as "%.4g" would write 12,500 as 1.25e+04.
    const DString proposed =
        WithDecimalMark(DString().Dsprintf(usualMetres < 1000 ? "%.4g" : "%.0f", usualMetres));
    // "Metres per pixel (as proposed, the image has..."
    const DString question = DString().Dsprintf(PtrIdiomaDef->Mapas[21906], usual.width, usual.height);
    // Asks again, with the last answer in place, until a number above 0 comes; cancelling ends the
    // loop, and the result is false.
    for (DString answer = proposed; Execute_Dialog_Input(question, PtrIdiomaDef->ProgramName(), answer);) {
        const std::optional<double> metres = forms::ParseNumber(answer);
        if (!metres || *metres <= 0) continue;
        // The proposal is rounded, so an untouched answer keeps the exact scale: 1.23456 was shown
        // as 1.235.
        if (answer != proposed) joined.scale = joined.GroundMetres() / *metres;
        return true;
    }
    return false;
}

bool IsInUse(TCjtoCharts& maps, const TStringNomFitx& file) {
    return std::ranges::any_of(maps.DisplayOrder(), [&](const TMapa* map) {
        TStringNomFitx image;
        // An open map may read its image from a file other than its own, so both names count.
        return map->nombre == file || (map->Obten_Path_Dib(image) && image == file);
    });
}

void Crea_Imagen_Total(TVisor_VarnoGPS& view, const JoinedMaps& joined, SheetContent content,
                       const TStringNomFitx& file) {
    TCjtoCharts& all = view.Datos().Mapas();
    DString error;
    bool written = false;
    if (!(joined.box.Ancho() > 0 && joined.box.Alto() > 0)) {
        error = PtrIdiomaDef->Mapas[21402];  // "The map is empty, or has no extent..."
    } else if (IsInUse(all, file)) {
        // "%s is open. Choose another name."
        error = WithName(PtrIdiomaDef->Mapas[21907], file.nom_fitx_ext());
    } else {
        // Lives through the export alone: at the closing brace the other maps are visible again,
        // before a message appears.
        const OnlyMaps only(all, joined.maps);
        written = Exporta_Imagen_Ex(view, Sheet::Covering(joined.projection, joined.box, joined.scale),
                                    content, file, error);
    }
    if (!written) return void(ShowMessage(error, MB_Error));
    if (IsNote(error)) ShowNote(error);
    all.mapIndex->Anyade_Chart_Lista_Marcos(MapFileOf(file), false);
    Nuevo_Archivo_Recent(MapFileOf(file), OBJ_Map);
    TellImage(view, file);
}

// The parameter's fields that count; all may be left out.
enum JoinField {
    // Positions in the comma-separated parameter. Those without a value follow on, so Longitude1
    // is 6 and FieldCount 13; positions without a name are not read.
    File = 0,
    MetresPerPixel = 2,
    Latitude1 = 5,
    Longitude1,
    Latitude2,
    Longitude2,
    Track = 12,
    FieldCount
};

TRectCoord WantedArea(TVisor_VarnoGPS& view, const std::vector<std::string>& fields) {
    const auto number = [&](JoinField field) { return std::atof(fields[field].c_str()); };
    TRectCoord area;
    TElementoGPS* const track = NumberedElement(ElementNumber(std::atoll(fields[Track].c_str())));
    // A track of this document takes precedence over the degrees. Fields left out read as 0, which
    // gives a rectangle of no size, and `area` comes back unfilled.
    if (track && view.Datos().Tracks().Contains(track) && track->Incre_Extremos(area)) return area;
    const TRectIGd degrees({number(Longitude1), number(Latitude1)},
                           vector2D(number(Longitude2), number(Latitude2)));
    if (degrees.Ancho() > 0 && degrees.Alto() > 0)
        area.Importa_LatLon84(degrees.left, degrees.bottom, degrees.right, degrees.top);
    return area;
}

void Click_Command_Mapas_Unir_Mapas(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    view.Anula_ZoomPan();
    if (!HasMapToDrawOn(view)) return;
    std::vector<std::string> fields = CommandFields(call.param, ',');
    // Fields left out become empty strings, so that each position in JoinField is a valid index.
    fields.resize(FieldCount);
    TStringNomFitx file = fields[File].c_str();
    const bool asks = !file.strlen();
    // "Maps"
    if (asks && !AskMapFile(call, DString(PtrIdiomaDef->Mapas[2]) << ".rmap", file)) return;

    JoinedMaps joined(view, VisibleMaps(view.Datos().Mapas()), *view.idc.Proyeccion());
    // The area comes before the scale, because GroundMetres depends on the box's centre. Metres in
    // the parameter spare the question: 2, where a plane metre is 0.65 on the ground, gives a
    // scale of 0.325.
    if (const TRectCoord area = WantedArea(view, fields); area.filled) joined.SetArea(area);
    if (const double metres = std::atof(fields[MetresPerPixel].c_str()); metres > 0)
        joined.scale = joined.GroundMetres() / metres;
    else if (asks && !AskResolution(joined))
        return;
    Crea_Imagen_Total(view, joined, SheetContent::Maps, file);
}

CommandState WithVisibleMap(const CommandCall& call) {
    const TMapa* const map = MapOf(call);
    return {map && !map->placeholder && map->bits.visible};
}

void Click_Command_Popup_Mapas_Guardar_Como_Manchando(CommandCall& call) {
    TMapa* const map = MapOf(call);
    // The test that enables the command is repeated here; it also rules out a null map before the
    // lines below use it.
    if (!WithVisibleMap(call).enabled || !HasMapToDrawOn(call.view)) return;
    TStringNomFitx file = call.param;
    DString proposed = map->nombre.nom_fitx_sinext();
    proposed << " " << PtrIdiomaDef->Mapas[20225] << ".rmap";  // "with data"
    if (!*call.param && !AskMapFile(call, proposed, file)) return;
    // In its own projection a map can keep its pixels as they are; one without an image or bounds
    // is drawn in the view's.
    const bool ownGrid = map->image && IsBounded(*map);
    Crea_Imagen_Total(call.view,
                      JoinedMaps(call.view, {map}, ownGrid ? map->projection : *call.view.idc.Proyeccion()),
                      SheetContent::MapsAndData, file);
}

void Click_Command_Archivo_Imprimir(CommandCall& call) {
    if (!HasMapToDrawOn(call.view)) return;
    // Comes before the sheet is taken from the view, so that a glide under way doesn't decide what
    // is printed.
    call.view.Tool<CameraGlide>().Finish();
    call.view.Tool<TMarcosPaginasPrint>().Imprimir_Rect(Sheet::OfView(call.view.idc));
}

}  // namespace

CommandRows ExportCommands() {
    return {
        {CMD_ExportViewAsImage, TABLE_Desktop, Click_Command_Archivo_ExportarImagen, WithMap},
        {CMD_JoinMaps, TABLE_Desktop, Click_Command_Mapas_Unir_Mapas, WithMap},
        {CMD_SaveWithData, TABLE_AnyElement, Click_Command_Popup_Mapas_Guardar_Como_Manchando,
         WithVisibleMap},
        {CMD_Print, TABLE_Desktop, Click_Command_Archivo_Imprimir, WithMap},
    };
}
