/*
 * Ties command ids to panels and dialogs through two tables: RunOwnWindow acts on them and
 * OwnWindowState reads them for the menu marks. The forms manager keeps a panel under its command
 * id, so the same id finds it again to close it, tick it or fill it with an element. Without the
 * descriptions of forms, commands that need them stay visible but do nothing, and CreateCentre
 * puts an empty frame where the map would stand.
 */
#include "app/OwnWindows.h"

#include "app/MyFrame.h"
#include "dialogs/TForm_Opciones_New.h"
#include "frames/TFrame_Image_Library.h"
#include "frames/calendar/TCFrame_Calendario.h"
#include "frames/dashboard/TFrame_Visor_Campos.h"
#include "frames/map/TCFrame_2D.h"
#include "frames/map/TFrame_2D.h"
#include "frames/properties/TCFrame_Propiedades.h"
#include "frames/properties/TForm_Propiedades.h"
#include "frames/properties/TFrame_Propiedades.h"
#include "frames/tree/TCFrame_Arbol_Datos.h"
#include "vcl/TControl.h"
#include "vcl/painting/TPaintBox.h"
#include "view/TVisor_VarnoGPSwx.h"

namespace {

// A panel is opened by its command, and closed by the same one.
struct Panel {
    int command;
    TFrameFlotante* (*create)(MyFrame&);
};
const std::vector<Panel> kPanels = {
    {CMD_Calendar, [](MyFrame&) -> TFrameFlotante* { return new TCFrame_Calendario; }},
    {CMD_IconLibrary, [](MyFrame& v) -> TFrameFlotante* { return new TCFrame_Image_Library(*v.View()); }},
    {CMD_LiveData, [](MyFrame& v) -> TFrameFlotante* { return new TCFrame_Visor_Campos(*v.View()); }},
    {CMD_DataTree,
     [](MyFrame& v) -> TFrameFlotante* {
         auto* panel = new TCFrame_Arbol_Datos;
         panel->Init(v.GetCore().View(), nullptr);
         return panel;
     }},
    {CMD_Properties,
     [](MyFrame& v) -> TFrameFlotante* {
         auto* panel = new TCFrame_Propiedades;
         panel->Init(v.Datos()->selected, v.GetCore().View(), false);
         return panel;
     }},
};

struct OwnDialog {
    int command;
    void (*open)(MyFrame&, const char* param);
    // False for commands that need no form, so that leaving and full screen still work when
    // HasForms() is false.
    bool withForm = true;
};
const std::vector<OwnDialog> kDialogs = {
    {CMD_Exit, [](MyFrame& v, const char*) { v.Close(); }, false},
    {CMD_FullScreen, [](MyFrame& v, const char*) { v.ToggleFullScreen(); }, false},
    {CMD_Options, [](MyFrame& v, const char* page) { TForm_Opciones_New::Abre(*v.GetCore().View(), page); }},
};

// The map area when the descriptions of forms are missing.
class EmptyCentre : public TFrameFlotante {
public:
    void Construct() override {}
    void GetTitle(DString& t) override { t = ""; }
};

template <class T>
const T* Find(const std::vector<T>& v, int id) {
    for (const T& x : v)
        if (x.command == id) return &x;
    return nullptr;
}

}  // namespace

// False comes back only for an id in neither table. A known command that can't be opened still
// gives true, so it counts as dealt with.
bool RunOwnWindow(MyFrame& window, int id, const char* param) {
    TGestorFormsPpal& frames = window.Frames();
    if (OwnWindowState(window, id) == CommandVisible) return true;  // it can't be opened
    if (const Panel* p = Find(kPanels, id)) {
        if (TFrameFlotante* shown = frames.Busca(id))
            frames.Cierra_Frame_new(shown);
        else
            frames.Muestra_Frame(p->create(window), id);
    } else if (const OwnDialog* d = Find(kDialogs, id)) {
        d->open(window, param);
    } else {
        return false;
    }
    window.Actu_Checks_Global();
    return true;
}

int OwnWindowState(MyFrame& window, int id) {
    const Panel* panel = Find(kPanels, id);
    const OwnDialog* dialog = Find(kDialogs, id);
    if (!panel && !dialog) return -1;
    // CommandVisible without CommandActive: the command is shown but can't be used.
    if (!window.HasForms() && (panel || dialog->withForm)) return CommandVisible;
    const bool mark = window.Frames().Busca(id) || (id == CMD_FullScreen && window.IsFullScreen());
    return CommandActive | CommandVisible | (mark ? CommandTicked : 0);
}

bool ShowProperties(MyFrame& window, TElementoGPS* e, bool modal, int field) {
    if (!e || !window.HasForms()) return false;
    if (modal) return TForm_Propiedades::Ejecuta(*e, window.View(), field);
    // Only when the panel is absent, since the same command would close one that is open.
    if (!window.Frames().Busca(CMD_Properties)) RunOwnWindow(window, CMD_Properties, "");
    auto* panel = dynamic_cast<TCFrame_Propiedades*>(window.Frames().Busca(CMD_Properties));
    if (!panel) return false;
    panel->ReInit(e);
    // A negative field asks for no particular property: showing the element is enough.
    if (field < 0) return true;
    panel->Actu_Propiedades(field);
    // Starting the editor waits until this call has returned to the event loop. The map is looked
    // up now and may be null; the keys are led to it only if the editor did start.
    panel->frame->CallAfter([panel, map = TFrame_2D::Of(*window.View())] {  // a new name is typed at once
        if (panel->frame->Start_Editor(0) && map) panel->editor.keysGoTo = map->PaintBoxGPS;
    });
    return true;
}

void CreateCentre(MyFrame& window) {
    TFrameFlotante* centre = nullptr;
    if (window.HasForms())
        centre = new TCFrame_2D(*window.GetCore().View());
    else
        centre = new EmptyCentre;
    window.Frames().SetCentre(centre);
}
