/*
 * Lists waypoints, one to a row, and returns the chosen one or appends copies of the chosen ones
 * to a target. Both Ejecuta go through Choose, which sets the button and the selection mode before
 * it calls Fill, because Fill reads them. Each row of the list box has an entry of the same number
 * in rows_, which leads to a file in files_ and to a waypoint. Opening another file runs Fill
 * again with that file in front, which replaces all rows.
 */
#include "dialogs/choosers/TForm_Seleccion_Baliza.h"

#include "document/TDatos_VarnoGPS.h"
#include "document/collections/FileCollection.h"
#include "document/operations/SendingToGps.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/markup/HtmlText.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/RelativeLinks.h"
#include "frames/properties/ElementEditing.h"
#include "vcl/controls/Buttons.h"
#include "vcl/lists/Lists.h"
#include "view/TVisor_VarnoGPS.h"
#include "waypoints/TBalizas.h"

namespace {

// Its name, or else its position; then what tells it from its namesakes.
DString RowText(TBaliza& waypoint, const char* file) {
    // For "Hut" in a.gpx, the description "Water" gives "Hut", a tab and "Water  (a.gpx)". If the
    // description is "Hut" too, it is dropped and "(a.gpx)" alone follows the tab.
    DString line, about = TextOfHtml(waypoint.GetSubString(TBaliza::Description));
    waypoint.Nom__Elemento(line);
    if (!line.strlen()) waypoint.Coord.Coord_a_String(line);
    if (about == line) about = "";
    if (*file) about << (about.strlen() ? "  (" : "(") << file << ')';
    return about.strlen() ? line << "\t" << about : line;
}

}  // namespace

void TForm_Seleccion_Baliza::DeclareControls() {
    Find(ListBoxBalizas, "ListBoxBalizas");
    DeclareEventVCL(&TForm_Seleccion_Baliza::BotAbrirClick, "TForm_Seleccion_Baliza::BotAbrirClick");
    DeclareEventVCL(&TForm_Seleccion_Baliza::BotOkClick, "TForm_Seleccion_Baliza::BotOkClick");
}

TBaliza* TForm_Seleccion_Baliza::Ejecuta(TBalizas& source, bool mayOpen) {
    // Null also when the chosen waypoint has left its file in the meantime.
    return Choose(source, mayOpen, false) ? WaypointOf(ListBoxBalizas->ItemIndex) : nullptr;
}

bool TForm_Seleccion_Baliza::Ejecuta(TBalizasBase& target, TBalizas& source, bool mayOpen) {
    if (!Choose(source, mayOpen, true)) return false;
    // Copies are added in the order of the rows, and a row whose waypoint is gone is passed over.
    // With nothing selected, the target stays as it was and the answer is still true.
    for (int line = 0, lines = ListBoxBalizas->Items->GetCount(); line < lines; line++)
        if (ListBoxBalizas->Selected[line] && WaypointOf(line))
            target.Anyade(*CopyFor(target, *WaypointOf(line)).release());
    return true;
}

bool TForm_Seleccion_Baliza::Choose(TBalizas& source, bool mayOpen, bool several) {
    // BotAbrirClick uses MainView() unchecked, so the button is hidden when there is none.
    GetVCL_control<TButton>("BotAbrir")->Visible = mayOpen && MainView();
    ListBoxBalizas->MultiSelect = several;
    Fill(source);
    return Ask();
}

TBaliza* TForm_Seleccion_Baliza::WaypointOf(int line) const {
    // Covers the -1 of a list without selection.
    if (line < 0 || line >= std::ssize(rows_)) return nullptr;
    const auto [number, waypoint] = rows_[line];
    TElementoGPS* const file = files_[number];
    // rows_ holds plain pointers, so a waypoint is handed out only if its file still exists and
    // still finds it.
    return file && file->Busca_Elemento_GPS(*waypoint) ? waypoint : nullptr;
}

// The other open files follow: what one looks for is rarely in the first.
void TForm_Seleccion_Baliza::Fill(TElementoGPS& source) {
    // For a member of a set, the element that GetPersistentElem gives stands in, so that the
    // comparison below recognises the file and doesn't list it twice.
    TElementoGPS* const first = IsMemberOfSet(source) ? source.GetPersistentElem() : &source;
    std::vector<FileWithWaypoints> files{{first, WaypointsIn(first)}};
    // The visible button stands for `mayOpen` here: when it is hidden, the source is the only
    // file.
    if (MainView() && GetVCL_control<TButton>("BotAbrir")->Visible)
        for (FileWithWaypoints& file : FilesWithWaypoints(MainView()->Datos()))
            if (file.file != first) files.push_back(std::move(file));
    // Files without waypoints go before the files are counted. If two of three are empty, one is
    // left: its name then goes into the title, and the rows do without it.
    std::erase_if(files, [](const FileWithWaypoints& file) { return file.waypoints.empty(); });
    files_.clear(), rows_.clear();

    DString title = PtrIdiomaDef->Balizas[8];  // "Choose a waypoint"
    const auto nameOf = [](const FileWithWaypoints& file) { return file.file->nombre.nom_fitx_ext(); };
    if (files.size() == 1 && *nameOf(files[0])) title << " - " << nameOf(files[0]);
    Caption = title;
    TwxvclItemsA& lines = *ListBoxBalizas->Items;
    lines.Clear();
    lines.BeginUpdate();
    for (const FileWithWaypoints& file : files) {
        files_.emplace_back(file.file);
        for (const TBaliza* one : file.waypoints) {
            auto* const waypoint = const_cast<TBaliza*>(one);
            lines.Add(RowText(*waypoint, files.size() > 1 ? nameOf(file) : ""));
            // The number is that of the file just added, the last in files_.
            rows_.emplace_back(int(files_.size()) - 1, waypoint);
        }
    }
    lines.EndUpdate();
    // One row is selected beforehand when a single waypoint is wanted; with multiple selection the
    // user starts from none.
    if (!ListBoxBalizas->MultiSelect && !rows_.empty()) ListBoxBalizas->ItemIndex = 0;
    GetVCL_control<TButton>("BotOk")->Enabled = !rows_.empty();
}

void TForm_Seleccion_Baliza::BotAbrirClick(TvclObject*) {
    TStringNomFitx file;
    // "Open a waypoint file..."
    if (!Get_Nombre_Archivo(TA_Balizas, file, GNA_Abrir, PtrIdiomaDef->Balizas[10])) return;
    // If the file can't be opened, the present rows stay.
    if (TElementoGPS* opened =
            MainView()->Abre_Archivo(file, nullptr, "/mayrun", OPEN_KeepView, TA_Balizas)) {
        Fill(*opened);
        ListBoxBalizas->SetFocus();  // Return takes what is chosen there
    }
}

void TForm_Seleccion_Baliza::BotOkClick(TvclObject*) {
    // When one waypoint is wanted, OK does nothing without a selection. With multiple selection an
    // empty choice is accepted.
    if (ListBoxBalizas->MultiSelect || ListBoxBalizas->ItemIndex >= 0) Finish();
}
