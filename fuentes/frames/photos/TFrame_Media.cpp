/*
 * Loads a picture file, paints it fitted into the panel and writes changes of its mark into the
 * file. Load() is where the picture gets replaced: it hands the new one, or null, to the mark,
 * asks for a repaint and returns an error as text, which callers show when they have finished with
 * the panel. Painting leaves the rectangle of the picture in drawn_, and SetMarkAt() needs it to
 * turn a click into a point of the picture. The panel class decides which file is loaded, for a
 * command or a new selection, and closes when a command's file gives no picture.
 */
#include "frames/photos/TFrame_Media.h"

#include "base/threads/TProcesosLentos.h"
#include "canvas/TSkinVarnoGPS.h"
#include "charts/photos/TFoto.h"
#include "commands/Commands.h"
#include "dialogs/FormFields.h"
#include "drawing/IDCPaintBox.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/attachments/TContenedor.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/MainWindow.h"
#include "net/http/HttpTransfer.h"
#include "vcl/controls/PopupMenus.h"
#include "vcl/painting/TPaintBox.h"

namespace {

bool IsOneOf(const TStringNomFitx& file, std::initializer_list<const char*> extensions) {
    return std::ranges::any_of(extensions,
                               [&](const char* extension) { return file.es_extension(extension); });
}

// Both Load() and the panel's Set_Seleccionado() decide by this list, so an extension added here
// is also shown when its element is selected.
bool IsPicture(const TStringNomFitx& file) {
    return IsOneOf(file, {"JPG", "JPEG", "TIF", "PNG", "VBMP", "BMP", "GIF"});
}

}  // namespace

TFrame_Media::TFrame_Media(TControl* parent) : TFrame(parent) { Create_wx(parent); }

// Defined here because unique_ptr needs the full TDibIGformat to delete it, and the header only
// declares that class.
TFrame_Media::~TFrame_Media() = default;

void TFrame_Media::DeclareControls() {
    Find(PaintBox, "PaintBox");
    Find(MenuSetMarkPos, "MenuSetMarkPos");
    Find(MenuRemoveMark, "MenuRemoveMark");
    DeclareEventVCL(&TFrame_Media::PaintBoxPaint, "TFrame_Media::PaintBoxPaint");
    DeclareEventVCL(&TFrame_Media::PaintBoxContextPopup, "TFrame_Media::PaintBoxContextPopup");
    DeclareEventVCL(&TFrame_Media::MenuSetMarkPosClick, "TFrame_Media::MenuSetMarkPosClick");
    DeclareEventVCL(&TFrame_Media::MenuRemoveMarkClick, "TFrame_Media::MenuRemoveMarkClick");
}

bool TFrame_Media::Activate(const TStringNomFitx& file, TElementoGPS* element) {
    DString message;
    const bool shown = Load(file, element, message);
    if (message.strlen()) forms::ShowError(message);  // last: the panel may close meanwhile
    return shown;
}

bool TFrame_Media::Load(const TStringNomFitx& file, TElementoGPS* element, DString& message) {
    // An empty name keeps the last file, which is loaded anew from disk.
    if (file.strlen()) file_ = file;
    element_ = element;
    // The old picture goes first, so a failed load leaves the panel empty and not with a picture
    // that doesn't belong to file_ and element_.
    picture_.reset();
    DString error;
    if (IsPicture(file_)) {
        const TRelojTierra busy;
        // Read into a local object: picture_ is set only after success, so that a non-null
        // picture_ means one that can be drawn.
        auto picture = std::make_unique<TDibIGformat>();
        picture->keep_depth = 1;
        if (picture->Lee(file_, error, nullptr, "/notiles /nocache")) picture_ = std::move(picture);
    } else if (IsOneOf(file_, {"AVI", "WMV", "MPG", "MPEG", "ASF", "VOB"}) &&
               !TFitxUtils::Verifica_Existencia_Archivo(file_)) {
        error.Dsprintf(PtrIdiomaDef->DudazUZI[50], file_.c_str());  // "File not found: %s"
    }
    // Done after a failure too, with null, since the picture that the mark was given before is
    // gone.
    mark_.SetImage(picture_.get());
    PaintBox->Invalidate();
    // An error equal to the one told last isn't told again: loading the same missing file twice
    // gives one message. The exchange comes last in the test, so a load without an error leaves
    // the remembered text alone.
    if (!picture_ && error.strlen() && std::exchange(lastMessage_, error) != error) message = error;
    return picture_ != nullptr;
}

void TFrame_Media::PaintBoxPaint(TvclObject*) {
    IDCPaintBox dc(PaintBox);
    dc.Clear(SkinVarnoGPS[TSkinVarnoGPS::BackgroundWin]);
    if (!picture_) return;
    // Kept in a member for SetMarkAt(), so it must stay the rectangle that is really drawn, after
    // it was reduced to the picture's proportions.
    drawn_ = dc.GetClientRect();
    drawn_.Reduce_Copiando_Aspecto(picture_->RectRot());
    const TAdvStetchDIBitsData upright{.flags = TAdvStetchDIBitsData::Orient, .color = {}};
    dc.SetHalftoneMode(true);
    // A bitmap's height may be negative, which tells the order of its rows, so the source
    // rectangle takes the absolute value.
    dc.StretchDIBits_Adv(drawn_, {0, 0, picture_->Width(), std::abs(picture_->Height())}, *picture_,
                         &upright);
    mark_.Pinta_Marca_Foto(dc, drawn_);
}

// ---- The mark

void TFrame_Media::PaintBoxContextPopup(TvclObject*, const TPointIG& p, bool&) {
    // The menu's click events bring no position, so the point where the menu was opened is kept
    // for them.
    menuPoint_ = p;
    // The mark is stored in the picture's Exif tags, so a picture without them can't get one.
    MenuSetMarkPos->Enabled = picture_ && picture_->exif;
    MenuRemoveMark->Visible = mark_.Present();
}

void TFrame_Media::SetMarkAt(const TPointIG& pixel) {
    // The conversion works on a copy of the point. When it fails, neither the picture nor its file
    // is touched.
    if (TPointIG point = pixel; picture_ && mark_.ScreenToImage(drawn_, point))
        MarkChanged(picture_->SetMarkPoint_Exif(point));
}

void TFrame_Media::RemoveMark() {
    if (mark_.Present()) MarkChanged(picture_->RemoveMarkPoint_Exif());
}

// The picture has tags of its own: the photo may be closed while it is shown.
void TFrame_Media::MarkChanged(bool saved) {
    if (!saved) {
        // "The mark can't be saved in %s"
        DString message = forms::Filled(PtrIdiomaDef->Fotos[21703], file_), unreadable;
        // Loading again brings back what the file holds, so that no mark is shown that wasn't
        // saved. If that fails too, its error goes below the first in the same message.
        if (!Load(file_, element_, unreadable) && unreadable.strlen()) message << "\n" << unreadable;
        return forms::ShowError(message);
    }
    // The shown element may be gone, be no photo, or have another file by now. Only a photo of
    // this very file gets the mark copied into its own tags, or removed from them.
    if (auto* photo = dynamic_cast<TFoto*>(Element()); photo && photo->nombre == file_) {
        TPointIG point;
        picture_->LeeMarkPoint_Exif(point) ? photo->exif.SetMarkPoint(point) : photo->exif.CancelMarkPoint();
    }
    mark_.SetImage(picture_.get());
    PaintBox->Invalidate();
}

// ---- The panel

void TCFrame_Media::EvVisualizaMedia(TGestorFormsPpal& panels, TElementoGPS* element,
                                     const TStringNomFitx& file) {
    auto* panel = panels.Find<TCFrame_Media>();
    if (!file.strlen()) {
        // Climbs from the shown element through its parents, so closing a folder also closes the
        // panel with one of its photos. Without a panel the loop doesn't start.
        for (TElementoGPS* shown = panel ? panel->frame->Element() : nullptr; shown; shown = shown->padre)
            if (shown == element) return panel->CloseFrame8_delay();
    } else if (const bool isSign = element && element->IsRadar();
               panel || panels.Muestra_Frame(panel = new TCFrame_Media(isSign), CMD_ShowPhoto)) {
        // An open panel is used again. Its isSign_ changes only after a good load, so a failed one
        // leaves the title as it was.
        DString message;
        if (!panel->frame->Load(file, element, message))
            panel->PostExecuteF(&TCFrame_Media::CloseIfEmpty);
        else if (std::exchange(panel->isSign_, isSign) != isSign)
            panels.TranslateTexts();                      // and its title
        if (message.strlen()) forms::ShowError(message);  // last, as above
    }
}

void TCFrame_Media::CloseIfEmpty(void*) {
    if (frame->ShowsPicture()) return;
    // No member is used after this, only the global window.
    Close(true);
    if (MainWindow) MainWindow->Actu_Checks_Global();  // its button
}

void TCFrame_Media::GetTitle(DString& title) {
    title = isSign_ ? PtrIdiomaDef->Balizas[1225] : PtrIdiomaDef->Fotos[54];  // "Speed camera", "Photo"
}

// The sign of a speed camera stays while it matters.
void TCFrame_Media::Set_Seleccionado(TElementoGPS& element, long long) {
    const auto* const attached = dynamic_cast<TFitxCont*>(&element);
    // Nothing is loaded for a sign, for the element already shown, or for one that is neither a
    // photo nor an attached file.
    if (isSign_ || frame->Element() == &element || !(attached || element.Tipo() == OBJ_Photo)) return;
    TStringNomFitx file = element.nombre;
    // The container works on a copy of the name, so the element keeps its own as it is.
    if (attached && attached->contenedor) attached->contenedor->VerificaPathSymbols(file);
    // Another kind of file leaves the present picture in place.
    if (!IsPicture(file)) return;
    DString message;
    frame->Load(file, &element, message);
    // What is on the web opens in the browser, by a double click.
    if (message.strlen() && !IsWebAddress(file.View())) forms::ShowError(message);
}
