#include "dialogs/choosers/TForm_Seleccion_Baliza.h"

#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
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

// A file of several kinds of data opens as a set.
TBalizas* WaypointsOf(TElementoGPS* opened) {
    if (!opened || opened->Tipo() != OBJ_ElementSet) return dynamic_cast<TBalizas*>(opened);
    VectorP<TElementoGPS> members(10, 10, false);
    opened->ObtenHijos_Adv(members, nullptr);
    for (TElementoGPS& member : members)
        if (TBalizas* waypoints = WaypointsOf(&member)) return waypoints;
    return nullptr;
}

// Its name, or else its position; then what tells it from its namesakes.
DString RowText(TBaliza& waypoint, const char* file) {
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
    return Choose(source, mayOpen, false) ? WaypointOf(ListBoxBalizas->ItemIndex) : nullptr;
}

bool TForm_Seleccion_Baliza::Ejecuta(TBalizasBase& target, TBalizas& source, bool mayOpen) {
    if (!Choose(source, mayOpen, true)) return false;
    for (int line = 0, lines = ListBoxBalizas->Items->GetCount(); line < lines; line++)
        if (ListBoxBalizas->Selected[line] && WaypointOf(line))
            target.Anyade(*CopyFor(target, *WaypointOf(line)).release());
    return true;
}

bool TForm_Seleccion_Baliza::Choose(TBalizas& source, bool mayOpen, bool several) {
    GetVCL_control<TButton>("BotAbrir")->Visible = mayOpen && MainView();
    ListBoxBalizas->MultiSelect = several;
    Fill(source);
    return Ask();
}

TBaliza* TForm_Seleccion_Baliza::WaypointOf(int line) const {
    if (line < 0 || line >= std::ssize(rows_)) return nullptr;
    const auto [number, waypoint] = rows_[line];
    TElementoGPS* const file = files_[number];
    return file ? static_cast<TBaliza*>(static_cast<TBalizas*>(file)->ElemN(waypoint)) : nullptr;
}

// The other open files follow: what one looks for is rarely in the first.
void TForm_Seleccion_Baliza::Fill(TBalizas& source) {
    std::vector<TBalizas*> files;
    if (source.Numero()) files.push_back(&source);
    if (MainView() && GetVCL_control<TButton>("BotAbrir")->Visible) {
        TVecBalizas& open = MainView()->Datos().Balizas();
        for (int i = 0; i < open.Numero(); i++)
            if (auto* file = dynamic_cast<TBalizas*>(open.ElemN(i));
                file && file != &source && file->Numero())
                files.push_back(file);
    }
    files_.assign(files.begin(), files.end());
    rows_.clear();

    DString title = PtrIdiomaDef->Balizas[8];  // "Choose a waypoint"
    if (files.size() == 1 && files[0]->nombre.strlen()) title << " - " << files[0]->nombre.nom_fitx_ext();
    Caption = title;
    TwxvclItemsA& lines = *ListBoxBalizas->Items;
    lines.Clear();
    lines.BeginUpdate();
    for (size_t i = 0; i < files.size(); i++)
        for (int waypoint = 0; waypoint < files[i]->Numero(); waypoint++) {
            lines.Add(RowText(static_cast<TBaliza&>(*files[i]->ElemN(waypoint)),
                              files.size() > 1 ? files[i]->nombre.nom_fitx_ext() : ""));
            rows_.emplace_back(int(i), waypoint);
        }
    lines.EndUpdate();
    if (!ListBoxBalizas->MultiSelect && !rows_.empty()) ListBoxBalizas->ItemIndex = 0;
    GetVCL_control<TButton>("BotOk")->Enabled = !rows_.empty();
}

void TForm_Seleccion_Baliza::BotAbrirClick(TvclObject*) {
    TStringNomFitx file;
    // "Open a waypoint file..."
    if (!Get_Nombre_Archivo(TA_Balizas, file, GNA_Abrir, PtrIdiomaDef->Balizas[10])) return;
    if (TBalizas* opened =
            WaypointsOf(MainView()->Abre_Archivo(file, nullptr, "/mayrun", OPEN_KeepView, TA_Balizas))) {
        Fill(*opened);
        ListBoxBalizas->SetFocus();  // Return takes what is chosen there
    }
}

void TForm_Seleccion_Baliza::BotOkClick(TvclObject*) {
    if (ListBoxBalizas->MultiSelect || ListBoxBalizas->ItemIndex >= 0) Finish();
}
