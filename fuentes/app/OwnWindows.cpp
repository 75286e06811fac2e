#include "app/OwnWindows.h"

#include "app/MyFrame.h"
#include "dialogs/TForm_Opciones_New.h"
#include "frames/TFrame_Image_Library.h"
#include "frames/calendar/TCFrame_Calendario.h"
#include "frames/dashboard/TFrame_Visor_Campos.h"
#include "frames/map/TCFrame_2D.h"
#include "frames/properties/TCFrame_Propiedades.h"
#include "frames/properties/TForm_Propiedades.h"
#include "frames/tree/TCFrame_Arbol_Datos.h"
#include "vcl/TControl.h"
#include "view/TVisor_VarnoGPSwx.h"

namespace {

// A panel is opened by its command, and closed by the same one.
struct Panel {
    int comanda;
    TFrameFlotante* (*crea)(MyFrame&);
};
const std::vector<Panel> paneles = {
    {CMD_Calendar, [](MyFrame&) -> TFrameFlotante* { return new TCFrame_Calendario; }},
    {CMD_IconLibrary, [](MyFrame& v) -> TFrameFlotante* { return new TCFrame_Image_Library(*v.Visor()); }},
    {CMD_LiveData, [](MyFrame& v) -> TFrameFlotante* { return new TCFrame_Visor_Campos(*v.Visor()); }},
    {CMD_DataTree,
     [](MyFrame& v) -> TFrameFlotante* {
         auto* panel = new TCFrame_Arbol_Datos;
         panel->Init(v.Nucleo().Visor(), nullptr);
         return panel;
     }},
    {CMD_Properties,
     [](MyFrame& v) -> TFrameFlotante* {
         auto* panel = new TCFrame_Propiedades;
         panel->Init(v.Datos()->seleccionado, v.Nucleo().Visor(), false);
         return panel;
     }},
};

struct Dialogo {
    int comanda;
    void (*abre)(MyFrame&, const char* param);
    bool con_formulario = true;
};
const std::vector<Dialogo> dialogos = {
    {CMD_Exit, [](MyFrame& v, const char*) { v.Close(); }, false},
    {CMD_FullScreen, [](MyFrame& v, const char*) { v.PantallaCompleta(); }, false},
    {CMD_Options,
     [](MyFrame& v, const char* pagina) { TForm_Opciones_New::Abre(*v.Nucleo().Visor(), pagina); }},
};

// The map area when the descriptions of forms are missing.
class TCentroVacio : public TFrameFlotante {
public:
    void Construct() override {}
    void GetTitle(DString& t) override { t = ""; }
};

template <class T>
const T* Busca(const std::vector<T>& v, int id) {
    for (const T& x : v)
        if (x.comanda == id) return &x;
    return nullptr;
}

}  // namespace

bool Ejecuta_Ventana_Propia(MyFrame& ventana, int id, const char* param) {
    TGestorFormsPpal& frames = ventana.Frames();
    if (Estado_Ventana_Propia(ventana, id) == ComandaVisible) return true;  // it can't be opened
    if (const Panel* p = Busca(paneles, id)) {
        if (TFrameFlotante* abierto = frames.Busca(id))
            frames.Cierra_Frame_new(abierto);
        else
            frames.Muestra_Frame(p->crea(ventana), id);
    } else if (const Dialogo* d = Busca(dialogos, id)) {
        d->abre(ventana, param);
    } else {
        return false;
    }
    ventana.Actu_Checks_Global();
    return true;
}

int Estado_Ventana_Propia(MyFrame& ventana, int id) {
    const Panel* panel = Busca(paneles, id);
    const Dialogo* dialogo = Busca(dialogos, id);
    if (!panel && !dialogo) return -1;
    if (!ventana.Hay_Formularios() && (panel || dialogo->con_formulario)) return ComandaVisible;
    const bool marca = ventana.Frames().Busca(id) || (id == CMD_FullScreen && ventana.IsFullScreen());
    return ComandaActiva | ComandaVisible | (marca ? ComandaMarcada : 0);
}

bool ShowProperties(MyFrame& window, TElementoGPS* e, bool modal, int field) {
    if (!e || !window.Hay_Formularios()) return false;
    if (modal) return TForm_Propiedades::Ejecuta(*e, window.Visor());
    if (!window.Frames().Busca(CMD_Properties)) Ejecuta_Ventana_Propia(window, CMD_Properties, "");
    auto* panel = dynamic_cast<TCFrame_Propiedades*>(window.Frames().Busca(CMD_Properties));
    if (!panel) return false;
    panel->ReInit(e);
    if (field >= 0) panel->Actu_Propiedades(field);
    return true;
}

void Crea_Centro(MyFrame& ventana) {
    TFrameFlotante* centro = nullptr;
    if (ventana.Hay_Formularios())
        centro = new TCFrame_2D(*ventana.Nucleo().Visor());
    else
        centro = new TCentroVacio;
    ventana.Frames().Set_Centro(centro);
}
