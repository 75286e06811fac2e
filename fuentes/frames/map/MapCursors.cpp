/*
 * Loads the map's own cursors from picture files into the table of Screen, and finds the arrow for
 * a place at the map's edge and the command that arrow gives. One table, kCursors, ties a cursor's
 * number to its picture, its hot spot and, for the arrows, its command; loading and the search for
 * a command both read it. The number that EdgeCursor returns can go straight to
 * GetComandaPorCursor.
 */
#include "frames/map/MapCursors.h"

#include <wx/cursor.h>
#include <wx/image.h>

#include "commands/Commands.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "drawing/symbols/TCacheBMP.h"
#include "files/folders/TFitxUtils.h"
#include "vcl/TControl.h"

namespace {

constexpr struct CursorRow {
    MapCursor cursor;
    const char* picture;
    TPointIG hotSpot;
    int command = -1;
} kCursors[] = {
    {crCursorMano, "CursorMano", {8, 8}},
    {crCursorManoCerrada, "CursorManoCerrada", {8, 8}},
    {crCursorZoom, "CursorZoom", {0, 0}},
    {crCursorEditLinea, "CursorEditLinea", {8, 8}},
    {crCursorSeleccion, "CursorSeleccion", {0, 0}},
    {crCursorDragPlus, "CursorDragPlus", {8, 8}},
    {crCursorPincelCirc, "CursorPincelCirc", {8, 8}},
    {crCursorUp, "CursorUp", {8, 0}, CMD_CursorUp},
    {crCursorDown, "CursorDown", {8, 15}, CMD_CursorDown},
    {crCursorLeft, "CursorLeft", {0, 8}, CMD_CursorLeft},
    {crCursorRight, "CursorRight", {15, 8}, CMD_CursorRight},
    {crCursorUpLeft, "CursorUpLeft", {0, 0}, CMD_CursorUpAndLeft},
    {crCursorUpRight, "CursorUpRight", {15, 0}, CMD_CursorUpAndRight},
    {crCursorDownLeft, "CursorDownLeft", {0, 15}, CMD_CursorDownAndLeft},
    {crCursorDownRight, "CursorDownRight", {15, 15}, CMD_CursorDownAndRight},
};

// Of a large picture the middle is taken.
void RecortaCursor16(TDibIG& picture) {
    constexpr int kLarge = 32;
    // The height is compared without its sign, which in a bitmap may only tell the order of the
    // lines. The part from 8 to 24 is 16 by 16, the size the hot spots in kCursors are meant for.
    if (picture.Width() == kLarge || std::abs(picture.Height()) == kLarge) picture.CropToRect({8, 8, 24, 24});
}

bool ReadPicture(const char* name, TDibIGformat& picture) {
    DString error;
    TStringNomFitx plain(DString(name) << ".png"), small(DString(name) << "16.png");
    plain.Set_Path_ExeD("symbols/skins");
    small.Set_Path_ExeD("symbols/skins");
    // If the small picture exists it decides alone: when it can't be read, neither the plain one
    // nor the track point is tried.
    if (TFitxUtils::Verifica_Existencia_Archivo(small)) return picture.Lee(small, error);
    if (picture.Lee(plain, error)) return RecortaCursor16(picture), true;
    const TDibIG* point = CacheBMP->Carga_DIB_PuntTrack();
    return point && picture.Asigna(*point);
}

std::unique_ptr<wxCursor> Carga_Cursor(const CursorRow& row) {
    TDibIGformat picture;
    wxImage image;
    if (ReadPicture(row.picture, picture)) picture.Exporta_a_WX(image, nullptr);
    // Without a picture the cursor's entry in the table becomes null.
    if (!image.IsOk()) return nullptr;
    image.SetOption(wxIMAGE_OPTION_CUR_HOTSPOT_X, row.hotSpot.x);
    image.SetOption(wxIMAGE_OPTION_CUR_HOTSPOT_Y, row.hotSpot.y);
    return std::make_unique<wxCursor>(image);
}

}  // namespace

void Carga_Cursores() {
    for (const CursorRow& row : kCursors) (*Screen)[row.cursor] = Carga_Cursor(row);
}

MapCursor EdgeCursor(const TPointIG& point, int width, int height) {
    constexpr int kBand = 8, kBottomBand = 10;
    constexpr MapCursor kByRowAndColumn[3][3] = {{crCursorUpLeft, crCursorUp, crCursorUpRight},
                                                 {crCursorLeft, crCursorNone, crCursorRight},
                                                 {crCursorDownLeft, crCursorDown, crCursorDownRight}};
    if (point.x < 0 || point.y < 0 || point.x > width || point.y > height) return crCursorNone;
    // In a map 400 wide, x from 0 to 7 is the left band and from 393 to 400 the right one.
    const int column = point.x < kBand ? 0 : point.x > width - kBand ? 2 : 1;
    const int row = point.y < kBand ? 0 : point.y > height - kBottomBand ? 2 : 1;
    return kByRowAndColumn[row][column];
}

int GetComandaPorCursor(int cursor) {
    const auto* row = std::ranges::find(kCursors, cursor, &CursorRow::cursor);
    // Numbers that aren't in the table, as crCursorNone, give -1, and so do cursors listed without
    // a command.
    return row == std::end(kCursors) ? -1 : row->command;
}
