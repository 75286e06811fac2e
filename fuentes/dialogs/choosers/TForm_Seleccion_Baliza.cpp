#include "dialogs/choosers/TForm_Seleccion_Baliza.h"

#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/translations/TIdiomaDef.h"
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

// The first open file is often the empty one for new waypoints.
TBalizas& WithWaypoints(TBalizas& source) {
    if (source.Numero() || !MainView()) return source;
    TVecBalizas& open = MainView()->Datos().Balizas();
    for (int i = 0; i < open.Numero(); i++)
        if (auto* file = dynamic_cast<TBalizas*>(open.ElemN(i)); file && file->Numero()) return *file;
    return source;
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
            target.Anyade(*new TBaliza(*WaypointOf(line)));
    return true;
}

bool TForm_Seleccion_Baliza::Choose(TBalizas& source, bool mayOpen, bool several) {
    GetVCL_control<TButton>("BotAbrir")->Visible = mayOpen && MainView();
    ListBoxBalizas->MultiSelect = several;
    Fill(WithWaypoints(source));
    return Ask();
}

TBaliza* TForm_Seleccion_Baliza::WaypointOf(int line) const {
    return source_ ? static_cast<TBaliza*>(source_->ElemN(line)) : nullptr;
}

void TForm_Seleccion_Baliza::Fill(TBalizas& source) {
    source_ = &source;
    DString title = PtrIdiomaDef->Balizas[8];  // "Choose a waypoint"
    if (source.nombre.strlen()) title << " - " << source.nombre.nom_fitx_ext();
    Caption = title;
    TwxvclItemsA& lines = *ListBoxBalizas->Items;
    lines.Clear();
    lines.BeginUpdate();
    for (const TBaliza& waypoint : source) {
        DString line = waypoint.nombre;
        const DString about = waypoint.GetSubString(TBaliza::Description);
        if (!(about == line)) line << "\t" << about;
        lines.Add(line);
    }
    lines.EndUpdate();
    if (!ListBoxBalizas->MultiSelect && source.Numero()) ListBoxBalizas->ItemIndex = 0;
    GetVCL_control<TButton>("BotOk")->Enabled = source.Numero() > 0;
}

void TForm_Seleccion_Baliza::BotAbrirClick(TvclObject*) {
    TStringNomFitx file;
    // "Open a waypoint file..."
    if (!Get_Nombre_Archivo(TA_Balizas, file, GNA_Abrir, PtrIdiomaDef->Balizas[10])) return;
    if (TBalizas* opened =
            WaypointsOf(MainView()->Abre_Archivo(file, nullptr, nullptr, OPEN_KeepView, TA_Balizas)))
        Fill(*opened);
}

void TForm_Seleccion_Baliza::BotOkClick(TvclObject*) {
    if (ListBoxBalizas->MultiSelect || ListBoxBalizas->ItemIndex >= 0) Finish();
}
