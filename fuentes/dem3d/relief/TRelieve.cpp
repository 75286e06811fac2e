/*
 * Wraps one elevation grid as a map element, passing on reads, saves, heights, edits and painting,
 * with a fallback answer for the time when `grid` is null. A file comes in through LeeEx, which
 * filters by kind, and Lee_DEM, which replaces the grid and then has the set in `listedIn` rebuild
 * its lists and index. The modified state is split between this object and the grid, so TeGuarde
 * has to reach both. DropGrid is where a grid is let go, on reading, emptying and destruction.
 */
#include "dem3d/relief/TRelieve.h"

#include <algorithm>

#include "base/TMonitorProc.h"
#include "base/TUnidades.h"
#include "canvas/IDCcoord.h"
#include "commands/Commands.h"
#include "dem3d/gridfiles/GridText.h"
#include "dem3d/relief/TRelieves.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "maps/element/MapConstants.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "settings/TConfig.h"

namespace {

// The plug-in list is asked only when no extension in the table fits, as || stops at the first
// yes.
bool IsElevationFile(const TStringNomFitx& file) {
    constexpr const char* kExtensions[] = {"HDR", "AUX", "PRJ",  "GZ",   "DAT",
                                           "FIL", "TIF", "USGS", "VDEM", "TXT"};
    return std::ranges::any_of(kExtensions,
                               [&](const char* extension) { return file.es_extension(extension); }) ||
           ListaMapasPlugIn->EsFicheroDEMf(file) || ListaMapasPlugIn->EsFicheroDEMp(file);
}

// Decides what a save means: in these two formats GravateComo adopts the new name and clears the
// modified marks, in the others it only exports.
bool IsOwnFormat(const TStringNomFitx& file) { return file.es_extension("HDR") || file.es_extension("VDEM"); }

}  // namespace

TRelieve::TRelieve(TElementoGPS* parent) : TMapa(parent, OBJ_ElevationModel) {}

TRelieve::~TRelieve() {
    // The set holds bare pointers to this object, so it must let go while the object is still
    // whole. Forget strikes it from the map layers only; a model in the set's `own_` has to be
    // taken out of there before it is destroyed.
    if (listedIn) listedIn->Forget(*this);
    DropGrid();
}

void TRelieve::DropGrid() {
    // Held until the end of the scope, so that it covers both the detaching and the destruction of
    // the grid.
    const TThreadBlockElem block(*this, true, "TRelieve::DropGrid");
    // The grid is destroyed with no parent, so its destructor can't reach back into this object.
    if (grid) grid->padre = nullptr;
    grid = nullptr;
}

void TRelieve::Vacia() {
    DropGrid();
    nombre = "";
    TeGuarde();
}

void TRelieve::TeGuarde() {
    TMapa::TeGuarde();
    // Modificado() is true when either flag is set; with the grid's left standing, a model just
    // saved would still count as changed.
    if (grid) grid->bits.modificado = false;
}

// ---- Files

bool TRelieve::Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    return LeeEx(file, error, monitor, false, nullptr);
}

bool TRelieve::LeeEx(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool headerOnly,
                     const char* options) {
    // Refused without a message: `error` stays as the caller gave it, unlike for the unknown kinds
    // below.
    if (file.es_extension("3DR")) return false;
    if (!IsElevationFile(file))
        return Fail(error, DString(PtrIdiomaDef->Mapas[24]) << " ", file);  // "Unknown kind of file:"
    return Lee_DEM(file, error, monitor, headerOnly, options);
}

// The old grid is gone before the new file is opened. If the read fails, `grid` is the new Tdem
// and not null, and `nombre` keeps its earlier value.
bool TRelieve::Lee_DEM(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, bool headerOnly,
                       const char* options) {
    const TStringNomFitx file = name;  // it may be its own
    DropGrid();
    grid = std::make_unique<Tdem>(this, this);
    bits.nuevo = false;
    if (!grid->LeeEx(file, error, monitor, headerOnly, options)) return false;
    nombre = grid->nombre;  // of an archive, the header that was in it
    // The set has indexed this model by the extent of its former grid, or left it out if there was
    // none. Until it indexes anew, a search by place can miss the new grid.
    if (listedIn) listedIn->Actu_Lista_Refs();
    return true;
}

bool TRelieve::GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                           const char* options) {
    // A copy, since `nombre` is assigned further down and the caller may have passed that very
    // object.
    const TStringNomFitx target = name;
    // "This landscape cannot be saved as 3DR"
    if (target.es_extension("3DR")) return grid && Fail(error, PtrIdiomaDef->DudazUZI[24246]);
    // "This is a void DEM"
    if (!grid) return Fail(error, PtrIdiomaDef->DudazUZI[24247]);
    if (!grid->GravateComo(target, error, monitor, options)) return false;
    // Saving an edited a.HDR as b.TIF ends here: the model is still called a.HDR and still counts
    // as modified.
    if (!IsOwnFormat(target)) return true;  // an export
    nombre = grid->nombre;
    bits.nuevo = false;
    TeGuarde();
    return true;
}

TStringNomFitx TRelieve::Get_Nom_Guardar_Como() const {
    TStringNomFitx name = nombre;
    // A model read from x.TIF is offered as x.HDR, while x.VDEM keeps its name. Without a grid the
    // name is returned as it is.
    if (grid && !IsOwnFormat(name)) name.Cambia_Ext("HDR");
    return name;
}

// ---- The terrain

float TRelieve::Calcula_Altura_Punto(const TPuntoCoord& point, float unknown, bool wait,
                                     TMonitorProc* monitor) const {
    // Handing the grid a place for the status is what asks it not to wait; with `wait` it gets
    // null instead. The status itself is not passed on.
    int status = 0;
    if (!grid) return unknown;
    const float height =
        grid->Calcula_Altura_Punto(point, ALT_Bilinear, unknown, wait ? nullptr : &status, monitor);
    // kNotYet is a marker and not a height, so callers get their own `unknown` in its place.
    return height == Tdem::kNotYet ? unknown : height;
}

bool TRelieve::Punto_Pertenece(const TPuntoCoord& point, bool withMargin, bool excludeHoles) const {
    return grid && grid->Punto_Pertenece(point, withMargin, excludeHoles);
}

void TRelieve::Obten_Extremos_Alturas(float& low, float& high) {
    constexpr float kUsualHighest = 2000;
    // These stand when there is no grid, so that a caller still gets a usable range.
    low = 0, high = kUsualHighest;
    if (!grid) return;
    // Must come before the two reads below, as it brings `lowest` and `highest` up to date.
    grid->Verifica_Alturas_MaxMin();
    low = float(grid->lowest), high = float(grid->highest);
}

bool TRelieve::Obten_Extremos_Alturas_Rect(float& low, float& high, const TRectCoordi& rect) const {
    return grid && grid->Obten_Extremos_Alturas_Rect(low, high, rect);
}

bool TRelieve::Exporta_subDEM(const TRectCoordi& rect, Tdem& target, int budget, TMonitorProc* monitor,
                              DString& error) const {
    return grid && grid->Exporta_subDEM(rect, target, budget, monitor, error);
}

void TRelieve::Apoya_Linea(const TPuntoCoord& from, const TPuntoCoord& to, TPolilineaCoords& line,
                           double spacing, bool aboveLine) const {
    if (grid) grid->Apoya_Linea(from, to, line, spacing, aboveLine);
}

void TRelieve::Apoya_Polilinea(TPolilineaCoords& line) const {
    if (grid) grid->Apoya_Polilinea(line, ALT_Bilinear);
}

void TRelieve::Modifica_Alturas_Zona(TPolilineaCoords& polygon, TMonitorProc* monitor) {
    // Heights are changed only in a grid that is held whole in memory; for others the call does
    // nothing.
    if (!grid || !grid->InMemory()) return;
    // The vertices are first turned into a box in grid positions, so that the costly test for
    // being inside runs only on nodes near the polygon.
    std::optional<TRectIGd> box;
    for (const TPuntoCoord& vertex : polygon.Vertices()) {
        vector2D projected;
        // One vertex that can't be projected abandons the whole edit, before a height has been
        // touched.
        if (!grid->ToProjected(vertex, projected)) return;
        const vector2D at = grid->GridPosition(projected);
        // The first vertex makes a box of no size, the later ones stretch it. The cast to void
        // gives both branches the same type.
        box ? box->Crece_Incluyendo(at.x, at.y) : void(box.emplace(at, at));
    }
    // A polygon without vertices never made a box.
    if (!box) return;

    // Cut to the grid: with 3 rows, a box from -3.5 to 4.2 gives rows 0 to 2. A box wholly outside
    // leaves the first row above the last, and the loop doesn't run.
    const int firstRow = std::max(TruncInt(box->bottom), 0),
              lastRow = std::min(TruncInt(box->top), grid->rows - 1);
    const int lastColumn = std::min(TruncInt(box->right), grid->columns - 1);
    TMonitorProc::Start(monitor, lastRow - firstRow + 1);
    // Gathered with |=, which calls Set_Altura for each node even after one has changed; || would
    // stop calling it.
    bool changed = false;
    // When the monitor stops the loop, the rows already lowered stay lowered, and the steps after
    // the loop still report them.
    for (int row = firstRow; row <= lastRow && (!monitor || monitor->Incre()); row++)
        for (int column = std::max(TruncInt(box->left), 0); column <= lastColumn; column++)
            if (TPuntoCoord node; grid->Obten_Coord(column, row, node) && polygon.Punto_Interior(node))
                changed |= grid->Set_Altura(column, row, 0);
    // A polygon that altered no height must not mark the model as modified.
    if (!changed) return;
    grid->HeightsChanged();
    grid->TeModifique();
}

// ---- As a map

bool TRelieve::Crea__TDib(DString& error, bool, TMonitorProc* monitor, const char*) {
    // A model without a grid has nothing to prepare and counts as a success.
    if (grid && !grid->OpenBits(error, monitor, "/nofilter")) return false;
    if (grid) grid->CreaChartDem(true, nullptr);
    return true;
}

void TRelieve::Pinta_Vect(IDCcoord& idc, const Tdem::Covers& another) {
    if (bits.visible && grid) grid->Pinta_Vect(idc, another);
}

void TRelieve::Pinta_Elemento(IDCcoord& idc, TParamsSubTDib* params, TTElementoGPS_Sels* selection) {
    if (grid) TMapa::Pinta_Elemento(idc, params, selection);
}

void TRelieve::Cambia_Datums_Todo(int from, int to) {
    if (grid) grid->Cambia_Datums_Todo(from, to);
    // Done without a grid too, since the zone belongs to the map and not to the grid.
    zoneCoords->Cambia_Datums_Todo(from, to);
}

// ---- As an element

void TRelieve::Nom__Elemento(DString& text) {
    text = nombre.nom_fitx_ext();
    // For a file inside an archive, "a.zip|b.hdr", just "b.hdr" is shown.
    if (const int bar = text.strchr_inv('|'); bar > 0) text = text.SubString(bar + 1);
}

TDibIG* TRelieve::GetIcon(int& icon, TStringNomFitx& file) {
    icon = ICON_Elevation;
    file = "";
    return nullptr;
}

int TRelieve::PuedeCopiarCortarPegarBorrar() { return kMayCopyCutPasteDelete; }

void TRelieve::Obten_Campos_Props(TCampos& fields) {
    grid ? grid->Obten_Campos_Props(fields) : void(fields.Anyade(CAMPO_GridColumnsXRows));
}

bool TRelieve::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) {
    value.valor = 0;
    value.texto = "";
    if (field == CAMPO_GridColumnsXRows || field == CAMPO_FileName) {
        value.texto = nombre.nom_fitx_ext();
        Prepara_String_Campo(field, value, params);
        return true;
    }
    // The grid goes first, so its answer wins over the map's for a field that both know.
    if ((grid && grid->Retorna_Val_Campo_Global2(field, value, params)) ||
        TMapa::Retorna_Val_Campo_Global2(field, value, params))
        return true;
    value.texto = "Internal Error";
    return false;
}

bool TRelieve::Retorna_Val_Campo_Coord(TEnumCampo field, const TPuntoCoord* point, TValCampo& value,
                                       TParamsRetValCampo& params) {
    // Altitude is the one field that depends on the place.
    if (field != CAMPO_MapAltitude) return Retorna_Val_Campo_Global2(field, value, params);
    value.texto = "";
    // Doesn't wait for tiles. No point, no grid, a hole and a height not yet read all end as
    // kHole.
    value.valor = point ? Calcula_Altura_Punto(*point, Tdem::kHole, false, nullptr) : Tdem::kHole;
    // At kHole the text stays empty, yet the result is true because the field is known. Rounding
    // follows the conversion to the user's unit: 812.5 reads 813.
    if (value.valor > Tdem::kHole)
        value.texto << int(std::lround(Unidades.Convierte_a_Usuario(value.valor, MAG_Altitude))) << " "
                    << Unidades.Nombre_Unidad_Mag(MAG_Altitude);
    return true;
}

void TRelieve::Hint_Elemento(THintElementoParams& params) {
    TCampos fields;
    fields << Config->Campos.Campos_Hint_Mapa.d_str();
    params.texto = "";
    for (const TDatosCampo& field : fields) {
        TValCampo value;
        TParamsRetValCampo how{.con_unidad = true, .lists = true};
        // Fields without text are left out, so an altitude that isn't there yet gives no bare
        // label.
        if (!Retorna_Val_Campo_Coord(field.campo, params.punto, value, how) || !value.texto.strlen())
            continue;
        DString name;
        Nombre_Campo(field.campo, name);
        params.texto.AddCommaSical("\r\n");
        // A name that already ends in a colon doesn't get a second one.
        params.texto << name << (name.View().ends_with(':') ? " " : ": ") << value.texto;
    }
}

int TRelieve::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    // Returns true so that a branch can fill the menu and return in one statement.
    const auto add = [](TVectorComandas& to, std::initializer_list<TComandasVarnoGPS> commands) {
        for (const TComandasVarnoGPS command : commands) to.Anyade_Comanda(command);
        return true;
    };
    // The flags are tested in this order and the first that fits decides, so this one wins when
    // both are set.
    if (flags & CME_OnlyElement2) return add(menu, {CMD_Properties});
    if (flags & CME_OnlyElement) return false;
    if (flags & kMenuOfMapList)
        return add(menu, {kCommandOpenListedMap, CMD_ZoomToThisPoint, CMD_PropertiesOfThisMap});

    if (flags & CME_Tree) add(menu, {CMD_ZoomToThisPoint, CMD_Separator});
    add(menu,
        {CMD_PropertiesOfElevationModel, CMD_CloseElevationModel, CMD_SaveElevationModelAs, CMD_Separator});
    if (!(flags & CME_3D)) add(menu, {CMD_ShowAllPointsOfGrid});
    add(menu, {CMD_OptionsOfElevationModel, CMD_Separator});
    Anyade_Command_Popup_SendTo(menu, this, OBJ_ElevationModel);

    TVectorComandas tools;
    add(tools, {CMD_ExportAsMap});
    // Filling holes writes heights, so it is offered only for a grid in memory.
    if (grid && grid->InMemory()) add(tools, {CMD_FillElevationHoles});
    add(tools, {CMD_ShiftElevationModel, CMD_ContourLines});
    menu.Anyade_Popup(PtrIdiomaDef->Menu[150], tools, SUBMENU_Tools);  // "Tools"
    Anyade_Submenu_AdvMultiMap(menu, flags & CME_3D, flags & CME_Tree);
    return true;
}
