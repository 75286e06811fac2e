/*
 * Draws a scrolling list of one folder's photos, with a thumbnail and details in each row, and
 * keeps its selected row in step with the view. Folder and selected photo are held by references
 * that can become empty, so the methods ask Folder(), Count() and Selected() afresh. Scrolling
 * rests on offset_, in pixels: selecting a row and the scroll bar change it, painting limits it to
 * the content and passes it back to the bar. A choice by mouse or wheel goes through Select(),
 * which tells the view; a choice made elsewhere arrives through Set_Seleccionado(), which only
 * updates the list.
 */
#include "frames/photos/TFrame_Lista_Fotos.h"

#include "base/TTemps.h"
#include "base/TUnidades.h"
#include "canvas/TSkinVarnoGPS.h"
#include "charts/photos/TCjtoFotos.h"
#include "drawing/IDCPaintBox.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/Menus.h"
#include "geo/GeoHooks.h"
#include "geo/math/Rounding.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/TextControls.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "view/TVisor_VarnoGPS.h"

namespace {

constexpr int kMargin = 10, kTopMargin = 5, kTransparentText = 4;
// The six lines are the file name, date, time, two coordinates and altitude, the most that
// PintaFoto() writes. Another line in Details() needs a larger number here, or it may find no room
// in the row.
constexpr int kLineHeight = 20, kMostLines = 6;  // with usual letters

// Shrinks the thumbnail by 10 pixels of height at a time, the width in proportion, until it fits
// beside the text. With 160 x 120 in a row of 300 x 140 and 200 kept for text, the width may be
// 100: the steps give 146 x 110, 132 x 100, 118 x 90, 104 x 80 and at last 91 x 70.
TRectIG ThumbnailBox(TSizeIG size, const TRectIG& row, int roomForText) {
    constexpr int kStep = 10;
    // The test of the height ends the loop even where the text leaves no room, and it keeps the
    // divisor below above zero.
    while (size.cy > kStep && (kTopMargin + size.cy > row.Alto() || size.cx > row.Ancho() - roomForText))
        size = {size.cx * (size.cy - kStep) / size.cy, size.cy - kStep};
    return {TPointIG(row.left + kMargin, row.top + kTopMargin), size};
}

// The list starts with two empty lines for date and time. Without a date the second stays blank,
// so the coordinates keep their place in the row. A photo without coordinates gets no altitude
// either, and a negative altitude is left out.
std::vector<DString> Details(const TFoto& photo) {
    std::vector<DString> lines(2);
    DString text;
    if (TTempsLocal taken; photo.exif.GetDate(taken, text)) {
        taken.A_str_dd_mm_aaaa(lines[0]);
        taken.A_str_Hora(lines[1], true, true, true, false);
    } else {
        lines[0] = PtrIdiomaDef->Vuelos[102];  // "No date"
    }
    if (!photo.Tiene_Coordenadas()) return lines;
    const bool isGrid = GeoHooks.Sistema == PROY_UTM;  // degrees tell themselves which they are
    photo.position.Coord_a_String_X(text = "");
    lines.push_back(DString(isGrid ? "X: " : "") << text);
    photo.position.Coord_a_String_Y(text = "");
    lines.push_back(DString(isGrid ? "Y: " : "") << text);
    if (!isGrid) std::swap(lines[lines.size() - 2], lines.back());  // latitude first, as everywhere
    // "Altitude"
    if (photo.position.alt >= 0)
        lines.push_back(
            DString(PtrIdiomaDef->DudazUZI[20])
            << ": " << TruncInt(std::round(Unidades.Convierte_a_Usuario(photo.position.alt, MAG_Altitude)))
            << " " << Unidades.Nombre_Unidad_Mag(MAG_Altitude));
    return lines;
}

// A photo answers with its parent, another element with itself. The cast then makes null of
// whatever is no folder, a null element included.
TFotos* FolderOf(TElementoGPS* element) {
    return dynamic_cast<TFotos*>(element && element->Tipo() == OBJ_Photo ? element->padre : element);
}

}  // namespace

TFrame_Lista_Fotos::TFrame_Lista_Fotos(TControl* parent, TVisor_VarnoGPS& view)
    : TFrame(parent), view_(view) {
    Create_wx(parent);
}

void TFrame_Lista_Fotos::DeclareControls() {
    using Self = TFrame_Lista_Fotos;
    Find(PaintBoxListaFotos, "PaintBoxListaFotos");
    Find(ScrollBarListas, "ScrollBarListas");
    DeclareEventVCL(&Self::PaintBoxListaFotosPaint, "TFrame_Lista_Fotos::PaintBoxListaFotosPaint");
    DeclareEventVCL(&Self::PaintBoxListaFotosMouseDown, "TFrame_Lista_Fotos::PaintBoxListaFotosMouseDown");
    DeclareEventVCL(&Self::PaintBoxListaFotosDblClick, "TFrame_Lista_Fotos::PaintBoxListaFotosDblClick");
    DeclareEventVCL(&Self::FrameMouseWheel, "TFrame_Lista_Fotos::FrameMouseWheel");
    DeclareEventVCL(&Self::ListBoxContextPopup, "TFrame_Lista_Fotos::ListBoxContextPopup");
    DeclareEventVCL(&Self::ScrollBarListasChange, "TFrame_Lista_Fotos::ScrollBarListasChange");
}

int TFrame_Lista_Fotos::RowHeight() {
    constexpr int kWithThumbnail = 140;
    // With usual letters six lines need 6 * 20 + 10 = 130 pixels, so the thumbnail's 140 decides;
    // if a line grows to 24, the text decides with 154. Painting, clicks and scrolling must all
    // use this one height, or a click would hit another row than the one drawn there.
    return std::max(kWithThumbnail, kMostLines * ScaledForText(kLineHeight) + 2 * kTopMargin);
}

TFotos* TFrame_Lista_Fotos::Folder() const {
    // The view is asked first whether the reference still stands for an object of its own. Callers
    // must expect null.
    return view_.Verifica_Objeto(folder_) ? FolderOf(folder_) : nullptr;
}

int TFrame_Lista_Fotos::Count() const { return Folder() ? int(Folder()->Photos().size()) : 0; }

int TFrame_Lista_Fotos::Selected() const {
    const TElementoGPS* const photo = selected_;
    return photo && Folder() ? Folder()->Indice_Subobjeto(photo) : -1;
}

void TFrame_Lista_Fotos::Activate(TFotos& folder) {
    folder_ = &folder;
    // Selection and scroll position belong to the folder shown before, so both start anew.
    selected_ = {};
    offset_ = 0;
    PaintBoxListaFotos->Invalidate();
}

void TFrame_Lista_Fotos::Set_Seleccionado(TElementoGPS& element) {
    TFotos* const folder = FolderOf(&element);
    // This must come before the selection is set, because Activate() clears it. The folder that is
    // shown already isn't activated again, which keeps its scroll position.
    if (folder && folder != Folder()) Activate(*folder);
    // A folder chosen as a whole, or an element that is no photo, leaves no row selected.
    selected_ = folder && folder != &element ? &element : nullptr;
    EnsureSelectedVisible();
    PaintBoxListaFotos->Invalidate();
}

// Scrolls no further than needed. With rows of 140 in a box of 210, row 2 ends at 420, so an
// offset of 0 becomes 210; going back to row 0 makes it 0. The upper edge is applied last, so in a
// box lower than a row the top of the row is what shows. Without a selected row nothing moves.
void TFrame_Lista_Fotos::EnsureSelectedVisible() {
    const int row = Selected();
    if (row >= 0)
        offset_ = std::min(std::max(offset_, (row + 1) * RowHeight() - PaintBoxListaFotos->Height),
                           row * RowHeight());
}

void TFrame_Lista_Fotos::Select(int row) {
    // A row out of range, such as a click below the last photo, clears the selection here, but the
    // view isn't told and keeps its own.
    selected_ = row >= 0 && row < Count() ? Folder()->ElemN(row) : nullptr;
    if (selected_) view_.SetObjetoSeleccionado(selected_, -1, true);
    EnsureSelectedVisible();
    PaintBoxListaFotos->Invalidate();
}

// ---- Painting

void TFrame_Lista_Fotos::PaintBoxListaFotosPaint(TvclObject*) {
    IDCPaintBox dc(PaintBoxListaFotos);
    const TRectIG client = dc.GetClientRect();
    const int count = Count();
    // The limit is applied at each painting, since the number of photos or the height of the box
    // may have changed since the offset was set. One row of 140 in a box of 210 gives -70, which
    // the outer max turns into 0.
    offset_ = std::max(std::min(offset_, count * RowHeight() - client.Alto()), 0);
    dc.Clear(SkinVarnoGPS[TSkinVarnoGPS::BackgroundWin]);
    dc.SetBkMode(kTransparentText);
    // Starts with the row that the upper edge cuts. With an offset of 210, rows of 140 and a box
    // of 210, row 1 is drawn at -70 and row 2 at 70; row 3 would begin at 210 and ends the loop.
    for (int row = offset_ / RowHeight(); row < count && row * RowHeight() - offset_ < client.bottom; row++) {
        TFoto& photo = *Folder()->Photos()[size_t(row)];
        PintaFoto(dc, {TPointIG(0, row * RowHeight() - offset_), TSizeIG{client.Ancho(), RowHeight()}},
                  &photo == selected_, photo);
    }
    dc.ActuScrollPostPaint(ScrollBarListas, count * RowHeight(), offset_);
}

void TFrame_Lista_Fotos::PintaFoto(IDC& dc, const TRectIG& row, bool selected, TFoto& photo) {
    const TColorIG ink = selected ? CurrentTheme.selectedText : SkinVarnoGPS[TSkinVarnoGPS::TextWin];
    dc.SetBrush(CurrentTheme.selection);
    if (selected) dc.Rectangle(row);
    dc.SetFont(PanelFont());
    // The details are measured before anything is placed, in the font set just above, which they
    // are also written in. The bold file name isn't measured, so a long one takes no width from
    // the thumbnail.
    const std::vector<DString> details = Details(photo);
    int roomForText = 0;
    for (const DString& text : details) roomForText = std::max(roomForText, dc.GetTextExtent(text).cx);
    // The three margins lie before the thumbnail, between it and the text, and after the text. The
    // limit of two thirds keeps a third of the row for the thumbnail: 200 of 300 pixels at most go
    // to the text.
    roomForText = std::min(roomForText + 3 * kMargin, row.Ancho() * 2 / 3);
    const TRectIG box = ThumbnailBox(photo.thumbnail.Size(), row, roomForText);
    dc.SetHalftoneMode(false);
    if (const TDibIG* picture = photo.thumbnail.Picture())
        dc.StretchDIBits(box, picture->RectRot(), *picture);
    dc.SetPen(ink);
    // The frame is drawn without a picture too, so the row keeps its layout.
    dc.Rectangle_Vacio(box);

    const int height = ScaledForText(kLineHeight);
    TRectIG line(box.right + kMargin, row.top + kTopMargin, row.right, row.top + kTopMargin + height);
    // Each call moves one line down, even for an empty text or one that no longer fits. That is
    // how the blank line of a missing date takes its space.
    const auto write = [&](const DString& text) {
        if (TRectIG room = line; line.bottom <= row.bottom) dc.DrawTextA(text, room, 0);
        line.Desplaza(0, height);
    };
    dc.SetTextColor(ink);
    dc.SetFont(PanelFont(true));
    write(photo.nombre.nom_fitx_ext());
    dc.SetFont(PanelFont());
    for (const DString& text : details) write(text);
}

// ---- The mouse

void TFrame_Lista_Fotos::PaintBoxListaFotosMouseDown(TvclObject*, TMouseButton, TShiftState, int, int y) {
    PaintBoxListaFotos->SetFocus();
    // The click is turned into a position in the whole list: y = 100 with an offset of 210 is 310,
    // which lies in row 2 when rows are 140 high.
    Select((y + offset_) / RowHeight());
}

void TFrame_Lista_Fotos::PaintBoxListaFotosDblClick(TvclObject*) {
    // The press that begins the double click has already chosen the row. Below the last one
    // nothing is selected, and nothing happens.
    if (selected_) view_.Ejecuta_Comanda_Obj(CMD_ShowPhoto, selected_);
}

void TFrame_Lista_Fotos::FrameMouseWheel(TvclObject*, TShiftState, int turn, TPointIG&, bool& handled) {
    handled = Count() > 0;
    // The wheel moves the selection by one row, whatever the size of the turn, and the scrolling
    // follows. No selection counts as row 0, so a first turn down chooses row 1, if there is one.
    // An empty list must not get here: its upper bound of -1 would lie below the lower one, which
    // std::clamp doesn't allow.
    if (handled) Select(std::clamp(std::max(Selected(), 0) + (turn < 0 ? 1 : -1), 0, Count() - 1));
}

void TFrame_Lista_Fotos::ListBoxContextPopup(TvclObject*, const TPointIG& p, bool& handled) {
    handled = true;
    TVectorComandas commands;
    view_.SetMenuPopup1(commands, CME_Tree, nullptr);
    if (commands.Numero()) ExecContextMenu(PaintBoxListaFotos, this, commands, p, &view_);
}

void TFrame_Lista_Fotos::ScrollBarListasChange(TvclObject*) {
    offset_ = ScrollBarListas->Position;
    PaintBoxListaFotos->Invalidate();
}

// ---- The panel

void TCFrame_Lista_Fotos::Toggle(TGestorFormsPpal& panels, TVisor_VarnoGPS& view, TElementoGPS* element) {
    auto* panel = panels.Find<TCFrame_Lista_Fotos>();
    TFotos* folder = FolderOf(element);
    // Without a folder to show, an open panel is closed whatever it shows. With another folder, it
    // stays open and changes to that one.
    if (panel && (!folder || folder == panel->frame->Folder())) {
        panels.Cierra_Frame_new(panel);
    } else {
        const auto& open = TCjtoFotos::Of(view.Datos()).Folders();
        if (!folder && !open.empty()) folder = open[0].get();
        // An open panel skips the right side of the test; otherwise the new one is assigned within
        // it. Either way the next line has a panel to work with.
        if (folder && (panel || panels.Muestra_Frame(panel = new TCFrame_Lista_Fotos(view), CMD_Photos)))
            panel->frame->Activate(*folder);
    }
    view.Actu_Checks_Global();
}

void TCFrame_Lista_Fotos::GetTitle(DString& title) { title = PtrIdiomaDef->Fotos[53]; }  // "List of photos"

TElementoGPS* TCFrame_Lista_Fotos::GetMainElem() { return frame->Folder(); }

void TCFrame_Lista_Fotos::Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) {
    // The closing is delayed, and the frame is still used on the next line.
    if (!frame->Folder()) CloseFrame8_delay();
    frame->PaintBoxListaFotos->Invalidate();
}
