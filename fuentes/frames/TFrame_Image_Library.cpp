/*
 * Lists the pictures of a zip pack from the symbols folder, to be dragged into the document of a
 * view. A change of pack, mode or language passes through ComboBoxSelectColectionChange to
 * Actu_List_View, which builds the list anew. The pictures belong to images_, while the list
 * items, the drag and the document only point to them. EndLoan must therefore take them back
 * before images_ is emptied or destroyed.
 */
#include "frames/TFrame_Image_Library.h"

#include "base/threads/TProcesosLentos.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/symbols/TCacheBMP.h"
#include "files/archives/Zip.h"
#include "files/folders/TIteradorFitx.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/ImageLists.h"
#include "frames/TIconLibraryImageVarno.h"
#include "frames/properties/ElementEditing.h"
#include "vcl/controls/Panels.h"
#include "vcl/lists/ListView.h"
#include "vcl/lists/Lists.h"
#include "view/TVisor_VarnoGPS.h"

namespace {

constexpr const char* kOwnCollection = "varnogps";
constexpr TViewStyle kModes[] = {vsSmallIcon, vsList, vsIcon};
// Other open panels show a new mode only when they next build their list.
size_t mode = 1;  // of all panels of this run

TStringNomFitx InSymbols(const char* name) {
    TStringNomFitx file = name;
    file.Set_Path_ExeD("symbols");
    return file;
}

// By itself the toolkit begins a drag only when the mouse is slow enough to be still over an item.
void DragAtAnySpeed(TListView& list) {
    constexpr int kThreshold = 6;
    // Shared by both handlers, and lives as long as they do. It is empty unless the button went
    // down on an item.
    const auto pressedAt = std::make_shared<std::optional<wxPoint>>();
    list.Bind(wxEVT_LEFT_DOWN, [&list, pressedAt](wxMouseEvent& e) {
        int where = 0;
        *pressedAt =
            list.HitTest(e.GetPosition(), where) >= 0 ? std::optional(e.GetPosition()) : std::nullopt;
        e.Skip();
    });
    list.Bind(wxEVT_MOTION, [&list, pressedAt](wxMouseEvent& e) {
        if (!e.LeftIsDown() || !*pressedAt) return;
        const wxPoint moved = e.GetPosition() - **pressedAt;
        // Six pixels aren't enough, seven in either direction are.
        if (std::max(std::abs(moved.x), std::abs(moved.y)) <= kThreshold) return;
        // One press begins one drag, however far the mouse goes on.
        pressedAt->reset();
        wxListEvent begin(wxEVT_LIST_BEGIN_DRAG, list.GetId());
        list.ProcessWindowEvent(begin);
    });
}

// The pictures stand in columns, one beside the other.
void WheelMovesSideways(TListView& list) {
    list.Bind(wxEVT_MOUSEWHEEL, [&list](wxMouseEvent& e) {
        constexpr int kStep = 6;  // of the toolkit's units
        // Less than a full notch counts as 0 turns and leaves the list where it is. The lower
        // bound of 1 avoids a division by zero.
        const int turns = e.GetWheelRotation() / std::max(e.GetWheelDelta(), 1);
        const bool right = e.GetWheelAxis() == wxMOUSE_WHEEL_HORIZONTAL ? turns > 0 : turns < 0;
        // One notch down moves 6 units to the right. The position stops at 0, and -1 leaves the
        // vertical one alone.
        list.Scroll(std::max(list.GetViewStart().x + std::abs(turns) * (right ? kStep : -kStep), 0), -1);
    });
}

}  // namespace

TFrame_Image_Library::TFrame_Image_Library(TControl* parent, TVisor_VarnoGPS& view)
    : TFrame(parent), view_(view) {
    Create_wx(parent);
    DragAtAnySpeed(*ListView16);
    WheelMovesSideways(*ListView16);
    ListView16->SmallImages = ImageList16;
    ListView16->LargeImages = ImageList32;
    for (TIteradorFitx pack(InSymbols("*.zip")); pack.Siguiente();) {
        const int line = ComboBoxSelectColection->Items->Add(pack.nom_fitx_sinext());
        // Strcmpi gives 0 for equal names, so the program's own collection is the one chosen at
        // the start.
        if (!pack.nom_fitx_sinext().Strcmpi(kOwnCollection)) ComboBoxSelectColection->ItemIndex = line;
    }
    ComboBoxSelectColectionChange(nullptr);
}

TFrame_Image_Library::~TFrame_Image_Library() { EndLoan(); }

void TFrame_Image_Library::DeclareControls() {
    using F = TFrame_Image_Library;
    Find(ListView16, "ListView16");
    Find(ImageList32, "ImageList32");
    Find(ImageList16, "ImageList16");
    Find(ComboBoxSelectColection, "ComboBoxSelectColection");
    DeclareEventVCL(&F::ButtonModoClick, "TFrame_Image_Library::ButtonModoClick");
    DeclareEventVCL(&F::ComboBoxSelectColectionChange, "TFrame_Image_Library::ComboBoxSelectColectionChange");
    DeclareEventVCL(&F::ListBoxEdgeStartDrag, "TFrame_Image_Library::ListBoxEdgeStartDrag");
    DeclareEventVCL(&F::ListBoxEdgeEndDrag, "TFrame_Image_Library::ListBoxEdgeEndDrag");
}

void TFrame_Image_Library::Actu_List_View(const DString& collection) {
    const TRelojTierra busy;
    // Comes first, since the lent picture is among those freed below.
    EndLoan();
    ListView16->Items.Clear();
    ImageList16->RemoveAll();
    ImageList32->RemoveAll();
    images_.clear();

    const TStringNomFitx pack = InSymbols(DString(collection) << ".zip");
    VectorS<DString> entries;
    GetListaZip(pack, entries);
    std::vector<std::pair<DString, TIconLibraryImageVarno*>> named;
    for (const DString& entry : entries) {
        TStringNomFitx file = pack;
        TDibIGyMask* picture =
            TCacheBMP::IsPicture(file << entry) ? CacheBMP->Carga_DIB_nomfitx(file, false, false) : nullptr;
        const DString shown = picture ? CacheBMP->ShownName(file, picture) : DString();
        if (!picture || !TCacheBMP::IsOffered(shown)) continue;
        images_.push_back(std::make_unique<TIconLibraryImageVarno>(*picture, file.nom_fitx_sinext()));
        // The vector holds pointers, so this address stays good while images_ grows.
        named.emplace_back(shown, images_.back().get());
    }
    std::ranges::stable_sort(named, {}, [](const auto& entry) {
        constexpr int kLongestCode = 1;  // "A", which only some units know, comes last
        DString key = entry.first;
        key.A_Mayusculas();
        key.SimplificaAcentosEnyesEtc();
        // False sorts before true, so names of one character follow all longer ones: "Zoo" stands
        // before "A".
        return std::pair(key.strlen() <= kLongestCode, std::string(key.View()));
    });

    ListView16->ViewStyle = kModes[mode];
    for (const auto& [name, image] : named) {
        TListItem* item = ListView16->Items.Add();
        item->Caption = name;
        item->ImageIndex =
            Anyade_a_ImageList(kModes[mode] == vsIcon ? *ImageList32 : *ImageList16, image->dib);
        // ListBoxEdgeStartDrag gets the picture back from here.
        item->Data = image;
    }
}

void TFrame_Image_Library::ComboBoxSelectColectionChange(TvclObject*) {
    const int line = ComboBoxSelectColection->ItemIndex;
    if (line >= 0) Actu_List_View(ComboBoxSelectColection->Items->GetString(line));
}

void TFrame_Image_Library::TranslateTexts() {
    TranslateCaptions();
    ComboBoxSelectColectionChange(nullptr);
}

void TFrame_Image_Library::ButtonModoClick(TvclObject*) {
    // From the list at the start to large icons, then small ones, and round again.
    mode = (mode + 1) % std::size(kModes);
    ComboBoxSelectColectionChange(nullptr);
}

// The document counts what is lent to it as loaded, so that it may be dropped.
void TFrame_Image_Library::ListBoxEdgeStartDrag(TvclObject*, TDragObject*&) {
    const TListItem* item = ListView16->Selected;
    // A second start during a loan would store our own picture in lentBefore_ and lose what the
    // document had before.
    if (!item || lent_) return;
    DraggedElement = lent_ = static_cast<TIconLibraryImageVarno*>(item->Data);
    lentBefore_ = std::exchange(view_.Datos().lent, lent_);
}

void TFrame_Image_Library::EndLoan() {
    // Tests and clears in one step, so callers needn't know whether a loan is running.
    if (!std::exchange(lent_, nullptr)) return;
    view_.Datos().lent = lentBefore_;
    DraggedElement = {};
}

void TCFrame_Image_Library::GetTitle(DString& title) { title = PtrIdiomaDef->Menu[215]; }  // "Icon library"
