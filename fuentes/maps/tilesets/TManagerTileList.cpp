/*
 * Presents the files of a tile set as elements of a tree and draws them on the map. The list scans
 * the set once, when its children are asked for or its tiles are painted, and keeps one tile for
 * each file found; until then searches by name or pixel find nothing. Files still awaited stand in
 * a separate list, and two spare tiles stand in for places whose file isn't among those found.
 * Each tile refers back to the list, asks its set for the area a file covers and uses its map to
 * turn that area into coordinates or screen points, so a tile can't outlive the list.
 */
#include "maps/tilesets/TManagerTileList.h"

#include <map>

#include "base/TRegistroUsuario.h"
#include "base/threads/TProcesosLentos.h"
#include "canvas/IDCcoord.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/element/MapConstants.h"
#include "maps/element/TMapa.h"
#include "maps/raster/RequestModes.h"
#include "maps/tilesets/TRasterFileTilesMultLayer.h"

namespace {

constexpr int kSmallestOutlinedTile = 256, kMostOutlines = 20000;

TEnumCampo CountField(const char* key, const char* name) {
    return RegistraCampo(key, name, MAG_Counter, -1, -1, 1);
}
TEnumCampo FieldTileCount() { return CountField("MngTiles::NumTiles", "Number of Tiles"); }
TEnumCampo FieldColumn() { return CountField("MngTiles::Pos_X", "X Position"); }
TEnumCampo FieldRow() { return CountField("MngTiles::Pos_Y", "Y Position"); }

bool Count(TElementoGPS& element, TEnumCampo field, int count, TValCampo& value, TParamsRetValCampo& params) {
    value.valor = count;
    element.Prepara_String_Campo(field, value, params);
    return true;
}

// The corners of an area of the map on the screen, from the top left one round to it again.
bool ScreenOutline(const TMapa& map, const IDCcoord& idc, const TRectIGd& area, TPointIG (&outline)[5]) {
    vector2D corners[4];
    area.Exporta_Perimetro(corners);
    for (int i = 0; i < 4; i++) {
        vector2D window;
        // One corner that can't be shown spoils the whole outline, which is then only partly
        // filled; callers must drop it.
        if (!map.CVar_BMP_a_WIN(idc, corners[i], window)) return false;
        outline[i] = TPointIG(window);
    }
    outline[4] = outline[0];
    return true;
}

}  // namespace

// ---- One tile

TManagerTile::TManagerTile(TManagerTileList& list, const TStringNomFitx& file, bool installed)
    : TElementoGPS(OBJ_Tile, &list), installed(installed), list_(list) {
    SetFile(file);
}

// A name the set can't place leaves `placed_` false. Such a tile stays in the list with its name,
// but it is not drawn, touches nothing and has no column or row.
void TManagerTile::SetFile(const TStringNomFitx& file) {
    nombre = file;
    placed_ = list_.set.GetTileFileData(file, position_.x, position_.y, area_);
}

bool TManagerTile::Touches(const TRectIG& pixels) const {
    return placed_ &&
           area_.Touches({vector2D(pixels.left, pixels.top), vector2D(pixels.right, pixels.bottom)});
}

TDibIG* TManagerTile::GetIcon(int& icon, TStringNomFitx& file) { return list_.GetIcon(icon, file); }

double TManagerTile::GetScaleMPixZooms() const { return list_.metresPerPixel; }

// `rect` grows only when the tile is placed and its area converts to coordinates; otherwise it
// stays as it was and the answer is false.
bool TManagerTile::Incre_Extremos(TRectCoord& rect) {
    TRectCoord own;
    return placed_ && list_.map.bitmap_a_Coord(area_, own) && rect.Incrementa(own);
}

void TManagerTile::Hint_Elemento(THintElementoParams& params) {
    if (params.punto) list_.map.Hint_Elemento(params);
}

void TManagerTile::Obten_Campos_Props(TCampos& fields) {
    fields.Anyade(CAMPO_Name);
    // Column and row are offered only in this mode, though Retorna_Val_Campo_Global2 answers for
    // them in any.
    if (!EsModoProto()) return;
    fields.Anyade(FieldColumn());
    fields.Anyade(FieldRow());
}

bool TManagerTile::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) {
    if (field != FieldColumn() && field != FieldRow())
        return TElementoGPS::Retorna_Val_Campo_Global2(field, value, params);
    return placed_ && Count(*this, field, field == FieldColumn() ? position_.x : position_.y, value, params);
}

int TManagerTile::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) {
    // In the tree the tile's own commands are the menu. On the map they come after the map's menu,
    // as a submenu under the file's name, and only for an installed tile.
    const bool inTree = flags & CME_Tree;
    TVectorComandas own;
    if (installed) {
        if (inTree) own.Anyade_Comanda(CMD_ZoomToThisPoint);
        own.Anyade_Comanda(CMD_ShowInFileBrowser);
        own.Anyade_Comanda(CMD_Properties);
        Anyade_Command_Popup_SendTo(own, this, Tipo());
    } else if (inTree) {
        own.Anyade_Comanda(CMD_ZoomToElement);
    }
    if (inTree) {
        menu.Anyade_Vector_Copia(own);
        return true;
    }
    list_.map.SetMenuPopup(menu, flags, index);
    menu.Anyade_Comanda(CMD_Separator);
    if (installed) menu.Anyade_Popup(nombre.nom_fitx_ext(), own);
    return true;
}

void TManagerTile::Pinta_Elemento(IDCcoord& idc, TParamsSubTDib*, TTElementoGPS_Sels* selection) {
    const unsigned mask = selection ? selection->flags_pintar & (kSelectedBit | kSecondSelectionBit) : 0;
    TPointIG outline[5];
    // An unselected tile draws nothing here. When both selection bits are set, the pen of the
    // first selection wins.
    if (!mask || !placed_ || idc.modo != VIEW_Flat || !ScreenOutline(list_.map, idc, area_, outline)) return;
    const FramePen& pen = mask & kSelectedBit ? kSelectedFrame : kSecondFrame;
    idc.SetPen(pen.colour, pen.width, pen.style);
    idc.Polyline(outline, 5, nullptr, pen.width);
}

void TManagerTile::PintaMarked(IDCcoord& idc, const TColorIG& colour, const char* status) const {
    // In squared pixels, so about 71 and 22 pixels. A tile of 60 x 60 (7200) is too large to be
    // marked, one of 40 x 40 (3200) is filled and labelled, one of 15 x 15 (450) is only filled.
    constexpr double kLargestMarked = 4999, kSmallestLabelled = 501;  // squared diagonals
    constexpr int kAlpha = 102, kWithBackground = 5, kSmallFont = 2;
    TPointIG outline[5];
    if (!placed_ || !ScreenOutline(list_.map, idc, area_, outline)) return;
    TRectIG box(outline[0], outline[2]);
    // Both diagonals are taken in because on a turned or distorted map any corner may be the
    // outermost.
    box.Crece_Incluyendo(TRectIG(outline[1], outline[3]));
    const double diagonal = Distancia2(outline[0].vec2D(), outline[2].vec2D());
    if (!box.Touches(idc.GetClientRect()) || diagonal > kLargestMarked) return;

    idc.SetBrush(colour);
    // The polygon takes the four corners; the fifth point only closes a polyline.
    idc.AlphaBlend_Polygon_i(outline, 4, kAlpha);
    if (diagonal < kSmallestLabelled) return;
    const DString name = nombre.nom_fitx_ext();
    idc.SetBkColor(colour);
    idc.SetBkMode(kWithBackground);
    idc.SetFontStock(kSmallFont);
    idc.TextOut(outline[0].x + 1, outline[0].y + 1, name);
    idc.TextOut(outline[0].x + 1, outline[0].y + 1 + idc.GetTextExtent(name).cy, status);
}

// ---- The list

TManagerTileList::TManagerTileList(TMapa& map, TRasterFileTilesMultLayer& set, double metresPerPixel)
    : TElementoGPS(OBJ_TileList, &map), map(map), set(set), metresPerPixel(metresPerPixel) {
    // Made in the body, when `set` is already bound: the constructor of a tile asks it at once for
    // the file's place.
    for (auto& spare : spares_) spare = std::make_unique<TManagerTile>(*this, "", false);
}

TManagerTileList::~TManagerTileList() {
    // The tiles go first, while the members of the list they refer to still exist.
    tiles_.clear();
    pending_.clear();
    for (auto& spare : spares_) spare = nullptr;
}

void TManagerTileList::Nom__Elemento(DString& text) { text = PtrIdiomaDef->Menu[173]; }  // "Tiles"

void TManagerTileList::ScanAllTiles(TMonitorProc* monitor) {
    if (scanned_) return;
    const TRelojTierra busy(!monitor);
    if (monitor) monitor->Process = PtrIdiomaDef->Menu[927];  // "Looking for tiles..."
    // Tiles already listed are moved over by name, so pointers to them held elsewhere stay good.
    // Those whose file is gone are destroyed at the end of the scan. A name that comes twice finds
    // its entry emptied the second time and gets a new tile.
    std::map<std::string, std::unique_ptr<TManagerTile>> former;
    for (auto& tile : std::exchange(tiles_, {})) former[tile->nombre.c_str()] = std::move(tile);
    for (const TStringNomFitx& file : set.GetTilesNames(true, monitor)) {
        std::unique_ptr<TManagerTile>& known = former[file.c_str()];
        tiles_.push_back(known ? std::move(known) : std::make_unique<TManagerTile>(*this, file, true));
    }
    // Has to be set before the next step: BuscaTile answers -1 until then, and no pending tile
    // whose file has arrived would be removed.
    scanned_ = true;
    std::erase_if(pending_, [&](const auto& tile) { return BuscaTile(tile->nombre) >= 0; });
}

// A pending tile is painted, but it is not among the children and BuscaTile doesn't see it. It
// leaves when a scan finds its file.
void TManagerTileList::AddPending(const TStringNomFitx& file) {
    pending_.push_back(std::make_unique<TManagerTile>(*this, file, false));
}

// Compares only the beginning of file names, so the extension doesn't matter: "m1_1.tif" also
// finds "m1_1.jpg". A star cuts the key short, so "m1_1_*.tif" finds the first file that begins
// with "m1_1_". The result is an index into `tiles_`, valid until the next scan.
int TManagerTileList::BuscaTile(const TStringNomFitx& name) const {
    DString key = name.nom_fitx_sinext();
    const int star = key.strchr('*');
    key = star >= 0 ? key.SubString(0, star) : DString(key << ".");  // "m1_1" is not "m1_10"
    const auto found = std::ranges::find_if(
        tiles_, [&](const auto& tile) { return !Dstrncmpi(tile->nombre.nom_fitx_ext(), key, key.strlen()); });
    return scanned_ && found != tiles_.end() ? int(found - tiles_.begin()) : -1;
}

TManagerTile* TManagerTileList::BuscaTile_En(const TPointIG& pixel) {
    TStringNomFitx name;
    TPointIG position;
    // Before the scan no file is known, and every place would pass for not installed.
    if (!scanned_ || !set.GetTileName_Coords(pixel, 0, name, false, position)) return nullptr;
    if (const int index = BuscaTile(name); index >= 0) return tiles_[size_t(index)].get();
    // The two spares take turns, so the tile handed out before stays unchanged while the next is
    // shown; a third name overwrites the first. Asking again for the same name returns the same
    // tile. Callers must not keep the pointer for longer.
    if (!(spares_[currentSpare_]->nombre == name)) spares_[currentSpare_ ^= 1]->SetFile(name);
    return spares_[currentSpare_].get();
}

// Looks only at files already found; it starts no scan, and leaves out pending and spare tiles.
void TManagerTileList::BuscaTiles_En(const TRectIG& pixels, VectorP<TElementoGPS>& found) {
    for (const auto& tile : tiles_)
        if (tile->Touches(pixels)) found.Anyade(*tile);
}

DString TManagerTileList::GetHint_Pixel(const TPointIG& pixel) {
    DString text;
    const TManagerTile* tile = BuscaTile_En(pixel);
    if (tile && !tile->installed) text << PtrIdiomaDef->DudazUZI[306] << ": ";  // "Not installed"
    if (tile) text << tile->nombre.nom_fitx_ext();
    return text;
}

void TManagerTileList::PaintOutlines(IDCcoord& idc, bool sameProjection) const {
    const TRasterFileTiles& level = *set.FirstLevel();
    // Starts as the whole image and is cut down to what the screen shows. If the screen can't be
    // converted, the whole image stays and only the limit on outlines holds back the work.
    TRectIG seen(0, 0, set.width - 1, std::abs(set.height) - 1);
    if (TRectIG onScreen;
        map.ScreenRect_To_BmpRect(idc, idc.GetClientRect(), onScreen) && !seen.ClipWith(onScreen))
        return;
    // Both ends are included, hence the <= in the loops and the + 1.0 in the count: pixels 0 to
    // 999 with files 256 wide are columns 0 to 3.
    const TRectIG files(seen.left / level.filetilex, seen.top / level.filetiley, seen.right / level.filetilex,
                        seen.bottom / level.filetiley);
    if ((level.matrixEx.empty() && !sameProjection) ||
        (files.Ancho() + 1.0) * (files.Alto() + 1.0) > kMostOutlines)
        return;

    idc.SetPen(TColoresIG::LtRed);
    const TSizeIGd size{double(level.filetilex), double(level.filetiley)};
    for (int row = files.top; row <= files.bottom; row++) {
        for (int column = files.left; column <= files.right; column++) {
            TPointIG outline[5];
            if (level.ExisteTile(column, row) &&
                ScreenOutline(map, idc, {vector2D(column * size.cx, row * size.cy), size}, outline))
                idc.Polyline(outline, 5);
        }
    }
}

void TManagerTileList::PintaRectsTiles(IDCcoord& idc, bool sameProjection) {
    const TSizeIG size = set.GetTileSize(true);
    // Leaves before the scan too, so sets of small tiles never pay for it here.
    if (std::min(size.cx, size.cy) < kSmallestOutlinedTile) return;
    PaintOutlines(idc, sameProjection);
    ScanAllTiles(nullptr);
    for (const auto& tile : tiles_) tile->PintaMarked(idc, TColoresIG::LtGreen, "Insalado ok");
    for (const auto& tile : pending_) tile->PintaMarked(idc, TColoresIG::Yellow, "pendiente de descargar");
}

// The number returned is that of the whole vector, including what the caller had already put in
// it.
int TManagerTileList::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* params) {
    ScanAllTiles(params ? params->monitor : nullptr);
    for (const auto& tile : tiles_) children.Anyade(*tile);
    return children.Numero();
}

TDibIG* TManagerTileList::GetIcon(int& icon, TStringNomFitx& file) {
    icon = ICON_Map;
    file = "";
    return nullptr;
}

int TManagerTileList::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    menu.Anyade_Comanda(CMD_Properties);
    menu.Anyade_Comanda(CMD_ShowBordersOfTiles);
    return true;
}

// Compares addresses only. The spares count as well, because BuscaTile_En hands them out like
// listed tiles.
bool TManagerTileList::Busca_Elemento_GPS(const TElementoGPS& element) const {
    const auto isIt = [&](const auto& tile) { return tile.get() == &element; };
    return &element == this || std::ranges::any_of(spares_, isIt) || std::ranges::any_of(tiles_, isIt);
}

void TManagerTileList::Obten_Campos_Props(TCampos& fields) { fields.Anyade(FieldTileCount()); }

bool TManagerTileList::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value,
                                                 TParamsRetValCampo& params) {
    if (field != FieldTileCount()) return TElementoGPS::Retorna_Val_Campo_Global2(field, value, params);
    // Zero until the first scan; asking for the number doesn't start one.
    return Count(*this, field, int(tiles_.size()), value, params);
}

void TManagerTileList::Lista_Todos_Archivos(VectorS<TStringNomFitx>& files, VectorS<TStringNomFitx>&) {
    set.Lista_Todos_Archivos(files);
}
