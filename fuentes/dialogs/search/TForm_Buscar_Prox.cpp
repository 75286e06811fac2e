/*
 * Runs the search window: its fields make a question, FileSearch answers with results_, and the
 * list, the preview and the caller read from that vector. Each line's Data points to an element of
 * it, so the list is emptied before the vector is replaced, and the vector must keep its size
 * while lines stand. Ejecuta2 searches once before it shows the window; check boxes, Enter and the
 * search button repeat that through Actu_Lista. Sorting moves only the lines, and long texts are
 * shortened only on display, so both always start from the untouched results.
 */
#include "dialogs/search/TForm_Buscar_Prox.h"

#include <wx/dcclient.h>
#include <wx/settings.h>
#include <wx/utils.h>

#include <map>

#include "base/TRegistroUsuario.h"
#include "canvas/TSkinVarnoGPS.h"
#include "dialogs/FormFields.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/preview/TFileThumbPaintVarno.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/ImageLists.h"
#include "frames/TFrame_PreVisualizacion.h"
#include "geo/positions/TPuntoGrados.h"
#include "geo/positions/TPuntoUTM.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"
#include "vcl/lists/ListView.h"
#include "view/TVisor_VarnoGPS.h"
#include "waypoints/WaypointTools.h"

namespace {

// The order of the columns in the list. The titles in the constructor and the SubItems in
// Rellena_Lista must follow it.
enum Column { kName, kFolder, kScale, kDistance };
constexpr double kLeastScale = 1e-6;

struct Kind {
    SearchKinds bit;
    const char* checkBox;
    int icon;  // a cell of the elements' strip
};
// The position in this table is also the position of the icon in ImageListKinds, since the
// constructor adds one image for each row. The check boxes are read and set through it, too.
constexpr Kind kKinds[] = {
    {FIND_Maps, "CheckBoxMapas", 2},
    {FIND_Tracks, "CheckBoxTracks", 3},
    {FIND_ElevationModels, "CheckBoxRelieves", 1},
    {FIND_WaypointFiles, "CheckBoxWaypoints", 4},
    {FIND_Routes, "CheckBoxRutas", 5},
    {FIND_Photos, "CheckBoxFotos", 9},
    {FIND_WebMaps, "CheckBoxInternetMaps", 13},
    {FIND_Waypoints, "CheckBoxWaypointIndiv", 4},
    {FIND_Addresses, "CheckBoxGeocodes", 19},
    {FIND_Places, "CheckBoxPOIS", 12},
};

bool IsMap(const FoundItem& item) { return item.sort == FIND_Maps || item.sort == FIND_WebMaps; }

// The scale is stored as a ratio and shown as its inverse: 0.00002 becomes 50000. Ratios up to
// kLeastScale count as unknown and give an empty text, which also keeps zero out of the division.
DString ScaleText(const FoundItem& item) {
    if (item.scale <= kLeastScale) return {};
    TValCampo value(1 / item.scale, "", nullptr);
    TParamsRetValCampo withUnit{.con_unidad = true};
    TElementoGPS::Prepara_String_Campo_S(CAMPO_MapScale, value, withUnit, MAG_MapScale);
    return value.texto;
}

DString FolderText(const FoundItem& item) {  // that of the user, which all have in common, is "~"
    // The slash at the end keeps "/home/u" from matching the folder "/home/u2".
    const std::string home = std::string(wxGetHomeDir().utf8_str()) + "/";
    DString folder = item.file.npath();
    if (folder.View().starts_with(home)) folder = DString("~/") << folder.SubString(int(home.size()));
    return folder;
}

// As coordinates are written in the program and elsewhere: also "31T x=382247 y=4715507".
bool IsPosition(const DString& text) {
    // Degrees are tried first, then UTM, which needs exactly three words: zone, x and y. The count
    // is tested before the words are read.
    DString error;
    const TPalabrasStr utm(text, " \txy=", 4);
    return TPuntoGrados().LeeEx(text, error) ||
           (utm.Numero == 3 && TPuntoUTM().Lee_X_Y(utm[1], utm[2], utm[0], error));
}

// The line must carry a result: Data is not tested here. The reference holds until results_ is
// replaced.
const FoundItem& ItemOf(const TListItem* line) { return *static_cast<const FoundItem*>(line->Data); }

}  // namespace

// The controls are made first, because the preview and the list are used right below.
TForm_Buscar_Prox::TForm_Buscar_Prox() : painter_(std::make_unique<TFileThumbPaintVarno>()) {
    Create_wx();
    // Lets the preview show an open element with its unsaved changes instead of the file on disk.
    // view_ is null until Ejecuta2 runs, and then there is none to offer.
    painter_->unsaved = [this](const TStringNomFitx& file) {
        TElementoGPS* const open = view_ ? view_->Datos().Busca_Elemento_GPS_nom(file) : nullptr;
        return open && open->Modificado() ? open : nullptr;
    };
    preview_->painter = painter_.get();

    SkinVarnoGPS.InitPropiedades();
    for (const Kind& kind : kKinds) {
        // The cells are square, so the strip's height is also their width; a bitmap's height may
        // be negative. Icon 19 needs a strip at least 20 cells wide. In a shorter one cell 0
        // stands in, so that each kind still gets an image and the indices stay in step with
        // kKinds.
        const int side = std::abs(SkinVarnoGPS.elements.Height());
        const bool inStrip = (kind.icon + 1) * side <= SkinVarnoGPS.elements.Width();
        TDibIG icon;
        SkinVarnoGPS.elements.Copia_Trozo(
            icon, TSkinVarnoGPS::Cell(SkinVarnoGPS.elements, inStrip ? kind.icon : 0));
        Anyade_a_ImageList(*ImageListKinds, icon);
    }
    ListViewObjs->SmallImages = ImageListKinds;

    ListViewObjs->DeleteAllColumns();
    for (const char* title : {PtrIdiomaDef->Windows[19],   // "Name"
                              PtrIdiomaDef->Windows[18],   // "Folder"
                              PtrIdiomaDef->DudazUZI[35],  // "Scale"
                              PtrIdiomaDef->Vuelos[17]})   // "Distance"
        ListViewObjs->AppendColumn(DString(title));
    // Skip passes the event on, so that the list also does its own work on it.
    ListViewObjs->Bind(wxEVT_SIZE, [this](wxSizeEvent& e) { FitColumns(), e.Skip(); });
    ListViewObjs->Bind(wxEVT_LIST_COL_END_DRAG, [this](wxListEvent& e) { ShowLongTexts(), e.Skip(); });
}

// The preview holds a plain pointer to the painter, which is destroyed with this window's members.
// It is cleared first, so that the frame cannot reach a painter that is gone.
TForm_Buscar_Prox::~TForm_Buscar_Prox() { preview_->painter = nullptr; }

void TForm_Buscar_Prox::DeclareControls() {
    using F = TForm_Buscar_Prox;
    Find(ListViewObjs, "ListViewObjs");
    Find(ImageListKinds, "ImageListKinds");
    Find(EditSearchName, "EditSearchName");
    Find(RadioButtonBuscarPosicion, "RadioButtonBuscarPosicion");
    Find(RadioButtonBuscarEnTodo, "RadioButtonBuscarEnTodo");
    DeclareEventVCL(&F::CheckBoxObjectsClick, "TForm_Buscar_Prox::CheckBoxObjectsClick");
    DeclareEventVCL(&F::BotScanClick, "TForm_Buscar_Prox::BotScanClick");
    DeclareEventVCL(&F::EditSearchNameKeyDown, "TForm_Buscar_Prox::EditSearchNameKeyDown");
    DeclareEventVCL(&F::BotOkClick, "TForm_Buscar_Prox::BotOkClick");
    DeclareEventVCL(&F::PopupOpenMapFolderClick, "TForm_Buscar_Prox::PopupOpenMapFolderClick");
    DeclareEventVCL(&F::ListViewObjsContextPopup, "TForm_Buscar_Prox::ListViewObjsContextPopup");
    DeclareEventVCL(&F::ListViewObjsChange, "TForm_Buscar_Prox::ListViewObjsChange");
    DeclareEventVCL(&F::ListViewObjsColumnClick, "TForm_Buscar_Prox::ListViewObjsColumnClick");
    DeclareEventVCL(&F::ListViewObjsCompare, "TForm_Buscar_Prox::ListViewObjsCompare");
    Embed(preview_, "PanelPrev");
}

// The first search runs before the window opens. The focus then goes to the list if a given name
// has found something, otherwise to the name field. After a cancel, `files`, `area` and `place`
// are left as they were.
bool TForm_Buscar_Prox::Ejecuta2(TVisor_VarnoGPS& view, const TPuntoCoord& point,
                                 VectorS<TStringNomFitx>& files, float radius, const char* name,
                                 TRectCoord& area, DString& place) {
    view_ = &view;
    point_ = point;
    radius_ = radius;
    Init_Dialog(name);
    Actu_Lista();
    if (results_.empty() || EditSearchName->IsEmpty())
        EditSearchName->wxTextCtrl::SetFocus();
    else
        ListViewObjs->wxListView::SetFocus();
    if (!Ask()) return false;
    const wxListView& list = *ListViewObjs;
    // Several lines may be selected, and GetNextSelected ends with -1. A result without a file
    // adds none. Of several addresses, the last one in the list gives `place`.
    for (long row = list.GetFirstSelected(); row >= 0; row = list.GetNextSelected(row)) {
        const FoundItem& chosen = ItemOf(ListViewObjs->InRow(row));
        if (chosen.file.strlen()) files.Anyade(chosen.file);
        if (!IsMap(chosen)) area.Incrementa(chosen.extent);
        if (chosen.kind == OBJ_Address) place = chosen.name;
    }
    return true;
}

void TForm_Buscar_Prox::Init_Dialog(const char* name) {
    EditSearchName->Text = name;
    for (const Kind& kind : kKinds)
        GetVCL_control<TCheckBox>(kind.checkBox)->Checked = Config->Windows.Search_Objects & kind.bit;
    GetVCL_control<TCheckBox>("CheckBoxFotos")->Visible = Registro.EsModoProto();

    // Without a valid point this text stays empty, which disables "Near" and selects the search
    // everywhere. A given name selects that, too; "Near" is preset only for a point without a
    // name.
    DString place;
    if (point_.Rellenado()) point_.Coord_a_String(place);
    RadioButtonBuscarPosicion->Caption = DString(PtrIdiomaDef->Rutas[41]) << "   " << place;  // "Near"
    RadioButtonBuscarPosicion->Enabled = place.strlen() > 0;
    (place.strlen() && EditSearchName->IsEmpty() ? RadioButtonBuscarPosicion : RadioButtonBuscarEnTodo)
        ->Checked = true;
}

// The reverse of what Init_Dialog does with the setting: with only maps and routes ticked the
// result is 1 | 16 = 17.
int TForm_Buscar_Prox::Lee_Mascara_Checks() const {
    int mask = 0;
    for (const Kind& kind : kKinds)
        if (GetVCL_control<TCheckBox>(kind.checkBox)->Checked) mask |= kind.bit;
    return mask;
}

// ---- Searching

void TForm_Buscar_Prox::Actu_Lista() {
    DString name = EditSearchName->Text;
    name.Saca_Espacios_AntesDespues();
    // A radius of -1 asks for no limit by distance.
    const FileSearch::Question question{point_, RadioButtonBuscarEnTodo->Checked ? -1 : radius_, name,
                                        Lee_Mascara_Checks()};
    // The lines point into the old results, so they have to go before the assignment below frees
    // those.
    ListViewObjs->Items.Clear();
    results_ = view_->Tool<FileSearch>().Run(view_->Datos(), question);
    // A single hit is chosen at once; among several it is the map with the best scale, if there is
    // one.
    Rellena_Lista(results_.size() == 1 ? &results_[0] : NearestScale());
}

// The map that suits the view best.
const FoundItem* TForm_Buscar_Prox::NearestScale() const {
    // Only results that match the typed words as well as the first one does compete, so a fitting
    // scale cannot outweigh a better name. With 0.00004 wanted, 0.00002 (off by 0.00002) beats
    // 0.0001 (off by 0.00006). On a tie the earlier one stays. Without results the loop does not
    // run, results_[0] is not touched, and null is returned.
    const double wanted = view_->Datos().Mapas().Escala_Dib_Mejor(0);
    const FoundItem* best = nullptr;
    for (const FoundItem& item : results_)
        if (item.scale > kLeastScale && item.asTyped == results_[0].asTyped &&
            (!best || std::abs(item.scale - wanted) < std::abs(best->scale - wanted)))
            best = &item;
    return best;
}

void TForm_Buscar_Prox::Rellena_Lista(const FoundItem* chosen) {
    TListItem* chosenLine = nullptr;
    for (FoundItem& item : results_) {
        TListItem* line = ListViewObjs->Items.Add();
        line->Data = &item;
        line->Caption = item.GetNom();
        // The row in kKinds is the number of the image: FIND_Photos gives 5.
        line->ImageIndex = int(std::ranges::find(kKinds, item.sort, &Kind::bit) - std::begin(kKinds));
        line->SubItems.Add("");  // ShowLongTexts writes it
        line->SubItems.Add(ScaleText(item));
        // A negative distance is unknown and leaves the cell blank.
        line->SubItems.Add(item.distance >= 0 ? LengthText(item.distance) : DString());
        if (&item == chosen) chosenLine = line;
    }
    const DString typed = EditSearchName->Text;
    // "Nothing was found. For coordinates choose...", "Nothing was found in the files..."
    const char* const nothing = PtrIdiomaDef->DudazUZI[IsPosition(typed) ? 21616 : 21612];
    GetVCL_control<TLabel>("LabelFound")->Caption =
        results_.empty() ? DString(nothing)
                         : DString().Dsprintf(PtrIdiomaDef->DudazUZI[21614],  // "Found: %d"
                                              int(results_.size()));
    // Until a column has been clicked, the order is that of the search, with the best matches
    // first. Afterwards the chosen order also holds for new results.
    if (sortColumn_ >= 0) ListViewObjs->AlphaSort();
    FitColumns();
    // Taken after the sorting, so that it is the line the user sees on top.
    if (!chosenLine && typed.strlen() && !results_.empty()) chosenLine = ListViewObjs->InRow(0);
    ListViewObjs->Selected = chosenLine;
    // Brings the preview in line with the new list, also when no line is chosen and it has to be
    // emptied.
    ListViewObjsChange(nullptr, nullptr, {});
}

// Each column takes what its texts need, and the folder what the others leave. A column without texts gives
// way.
void TForm_Buscar_Prox::FitColumns() {
    constexpr int kMargins = 20, kIcon = 24, kLeastLetters = 12;
    TListView& list = *ListViewObjs;
    wxClientDC dc(&list);
    dc.SetFont(list.GetFont());
    const int leastFolder = kLeastLetters * list.GetCharWidth();
    // Room for the scroll bar is set aside even while none is shown, so that its appearance does
    // not cover a column.
    int room = list.GetClientSize().x - wxSystemSettings::GetMetric(wxSYS_VSCROLL_X, &list);
    // The name comes last, because its limit depends on what scale and distance have left.
    for (const Column column : {kScale, kDistance, kName}) {
        int width = 0;
        for (int row = 0; row < list.GetItemCount(); row++) {
            // The full name is measured, not the cell, which ShowLongTexts may already have
            // shortened.
            const wxString text =
                column == kName ? wxString(ItemOf(list.InRow(row)).GetNom()) : list.GetItemText(row, column);
            width = std::max(width, dc.GetTextExtent(text).x);
        }
        // The title counts only if the column has some text, or if the whole list is empty.
        // Otherwise the width stays 0 and the column vanishes.
        if (width || !list.GetItemCount()) {
            wxListItem head;
            head.SetMask(wxLIST_MASK_TEXT);
            list.GetColumn(column, head);
            width = std::max(width, dc.GetTextExtent(head.GetText()).x) + kMargins;
        }
        // Leaves the folder its minimum: with a room of 400, a least folder of 100 and a name that
        // needs 394, the name gets 300 and the folder 100. In a very narrow list both keep the
        // minimum, and the columns together are wider than the list.
        if (column == kName) width = std::min(width + kIcon, std::max(room - leastFolder, leastFolder));
        list.SetColumnWidth(column, width);
        room -= width;
    }
    list.SetColumnWidth(kFolder, std::max(room, leastFolder));
    ShowLongTexts();
}

// Long names keep their ends, where the folders of one collection differ, and the streets of one town.
void TForm_Buscar_Prox::ShowLongTexts() {
    constexpr int kMargins = 16, kIcon = 24;
    TListView& list = *ListViewObjs;
    const int width = list.GetColumnWidth(kFolder) - kMargins,
              nameWidth = list.GetColumnWidth(kName) - kMargins - kIcon;
    wxClientDC dc(&list);
    dc.SetFont(list.GetFont());
    // Many results share a folder, so each distinct one is measured and shortened just once per
    // call.
    std::map<DString, wxString> shown;
    for (int row = 0; row < list.GetItemCount(); row++) {
        const DString folder = FolderText(ItemOf(list.InRow(row)));
        const auto [text, isNew] = shown.try_emplace(folder);
        if (isNew) text->second = wxControl::Ellipsize(folder, dc, wxELLIPSIZE_START, width);
        list.SetItem(row, kFolder, text->second);
        // Starts again from the full name, so that a widened column shows more of it.
        const DString name = ItemOf(list.InRow(row)).GetNom();
        list.SetItem(row, kName, wxControl::Ellipsize(name, dc, wxELLIPSIZE_MIDDLE, nameWidth));
    }
}

// The choice goes into the settings at once, so it outlasts a window that is cancelled.
void TForm_Buscar_Prox::CheckBoxObjectsClick(TvclObject*) {
    Config->Windows.Search_Objects = Lee_Mascara_Checks();
    Actu_Lista();
}

void TForm_Buscar_Prox::EditSearchNameKeyDown(TvclObject*, unsigned short& key, TShiftState) {
    if (key != WXK_RETURN) return;
    // Marks Enter as used up, so that it searches and does not go on to close the window.
    key = 0;
    Actu_Lista();
}

// ---- The list

const FoundItem* TForm_Buscar_Prox::Selected() const {
    const TListItem* line = ListViewObjs->Selected;
    return line && line->Data ? &ItemOf(line) : nullptr;  // the line that says "Not found" is none
}

// Without a chosen result the window stays open.
void TForm_Buscar_Prox::BotOkClick(TvclObject*) {
    if (Selected()) Finish();
}

void TForm_Buscar_Prox::PopupOpenMapFolderClick(TvclObject*) {
    if (Selected()) TFitxUtils::Show_File_Explorer(Selected()->file);
}

// Rellena_Lista calls this directly with null arguments, so the line is taken from Selected() and
// not from them. The extent is passed on only for what is not a map.
void TForm_Buscar_Prox::ListViewObjsChange(TvclObject*, TListItem*, TItemChange) {
    const FoundItem* item = Selected();
    preview_->ShowFile(item ? item->file : TStringNomFitx(),
                       item && !IsMap(*item) ? item->extent : TRectCoord());
}

void TForm_Buscar_Prox::ListViewObjsColumnClick(TvclObject*, TListColumn* column) {
    if (column->Index < 0) return;
    // std::exchange returns the column sorted by before. A new column starts ascending; the same
    // one again turns the order round: two clicks on the distance give true, then false.
    ascending_ = std::exchange(sortColumn_, column->Index) != column->Index || !ascending_;
    ListViewObjs->AlphaSort();
}

void TForm_Buscar_Prox::ListViewObjsCompare(TvclObject*, TListItem* first, TListItem* second, int,
                                            int& order) {
    const FoundItem &a = ItemOf(first), &b = ItemOf(second);
    // Gives only the sign. A plain difference of two scales would become 0 when cut to int.
    const auto byNumber = [](double x, double y) { return (x > y) - (x < y); };
    order = sortColumn_ == kName       ? a.GetNom().Strcmpi(b.GetNom())
            : sortColumn_ == kFolder   ? a.file.Strcmpi(b.file)
            : sortColumn_ == kDistance ? byNumber(a.distance, b.distance)
                                       : byNumber(a.scale, b.scale);
    if (!ascending_) order = -order;
    // Equal lines keep the order of results_, told by their addresses. This comes after the
    // reversal, so it holds in both directions.
    if (!order) order = (&a > &b) - (&a < &b);
}
