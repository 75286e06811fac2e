#include "frames/shell/Menus.h"

#include <wx/app.h>
#include <wx/image.h>

#include "commands/Keys.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "settings/TConfig.h"
#include "vcl/TControl.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "view/TVisor_VarnoGPS.h"

namespace {

constexpr TComandasVarnoGPS recientes = CMD_RecentFiles, reciente_1 = CMD_RecentFile1,
                            editar_comandas = CMD_MenusToolbarsAndKeys;

DString Texto(const TItemComanda& item) {
    DString t = item.Nombre();
    TIdiomaDef::Sustituye_Id_Idioma(t);
    return t;
}

// A text with mnemonics in menus that have them; a name of data shows its "&".
wxString Etiqueta(const TItemComanda& item, bool titulo) {
    wxString t = Texto(item);
    if (!titulo) t.Replace("&", "&&");
    return t.empty() ? wxString("?") : t;
}

const TItemComanda* Tecla_de(const TItemComanda& item, const TVectorComandas* teclas) {
    if (teclas && !item.param.strlen())
        for (const TItemComanda& t : *teclas)
            if (t.id == item.id && t.tecla && !t.param.strlen()) return &t;
    return nullptr;
}

wxImage Tira(const char* nombre) {
    TStringNomFitx f(nombre);
    f.Set_Path_ExeD("symbols/skins");
    wxImage imagen;
    if (!wxImage::FindHandler(wxBITMAP_TYPE_PNG)) wxImage::AddHandler(new wxPNGHandler);
    if (TFitxUtils::Verifica_Existencia_Archivo(f)) imagen.LoadFile(wxString(f), wxBITMAP_TYPE_PNG);
    return imagen;
}

// On a dark bar, dark lines become light ones of the same hue.
wxImage ForTheme(wxImage icon) {
    constexpr int Dark = 110, Light = 215;
    if (!CurrentTheme.IsDark()) return icon;
    unsigned char* pixel = icon.GetData();
    for (int i = 0; i < icon.GetWidth() * icon.GetHeight(); i++, pixel += 3) {
        const int brightest = *std::max_element(pixel, pixel + 3);
        const int lift = brightest < Dark ? Light - brightest - brightest / 2 : 0;
        for (int c = 0; c < 3; c++) pixel[c] = static_cast<unsigned char>(pixel[c] + lift);
    }
    return icon;
}

wxBitmapBundle Greyed(const wxBitmapBundle& icon) {
    constexpr int Fainter = 3;
    wxVector<wxBitmap> sizes;
    for (const int times : {1, 2}) {
        wxImage grey = icon.GetBitmap(icon.GetDefaultSize() * times).ConvertToImage().ConvertToGreyscale();
        if (!grey.HasAlpha()) grey.InitAlpha();
        for (int i = 0; i < grey.GetWidth() * grey.GetHeight(); i++) grey.GetAlpha()[i] /= Fainter;
        sizes.push_back(wxBitmap(grey));
    }
    return wxBitmapBundle::FromBitmaps(sizes);
}

}  // namespace

wxBitmapBundle Icono_Comanda(TComandasVarnoGPS id, const DString& icono) {
    static const wxImage tiras[] = {Tira("buttons24.png"), Tira("buttons48.png")};
    if (icono.strlen() && icono[0] != '.')
        if (const wxImage propia = Tira(icono); propia.IsOk())
            return wxBitmapBundle::FromBitmap(wxBitmap(propia.Scale(24, 24, wxIMAGE_QUALITY_HIGH)));
    const int n = IDiconComanda(id);
    wxVector<wxBitmap> imagenes;
    for (const wxImage& t : tiras)
        if (const int lado = t.IsOk() ? t.GetHeight() : 0; n >= 0 && lado && (n + 1) * lado <= t.GetWidth())
            imagenes.push_back(wxBitmap(ForTheme(t.GetSubImage(wxRect(n * lado, 0, lado, lado)))));
    return imagenes.empty() ? wxBitmapBundle() : wxBitmapBundle::FromBitmaps(imagenes);
}

int TMenuVarnoGPSCreator::Nueva(const TItemComanda& item, bool marcable) {
    if (entradas_.size() >= max_entradas) return wxID_NONE;
    entradas_.push_back({item.id, item.param, marcable});
    return primero_ + static_cast<int>(entradas_.size()) - 1;
}

const TMenuVarnoGPSCreator::Entrada* TMenuVarnoGPSCreator::Busca(int item) const {
    const int i = item - primero_;
    return i >= 0 && i < static_cast<int>(entradas_.size()) ? &entradas_[i] : nullptr;
}

void TMenuVarnoGPSCreator::Crea_Menu(wxMenu& menu, const TVectorComandas& comandas,
                                     const TVectorComandas* teclas) {
    const auto acaba_en_linea = [&] {
        const size_t n = menu.GetMenuItemCount();
        return n == 0 || menu.FindItemByPosition(n - 1)->IsSeparator();
    };
    for (const TItemComanda& item : comandas) {
        if (item.id == CMD_Separator) {
            if (!acaba_en_linea()) menu.AppendSeparator();
            continue;
        }
        TVectorComandas propio;
        const TVectorComandas* submenu = item.submenu.get();
        if (!submenu && item.id == recientes) {
            ObtenSubMenu_Boton(item.id, item.param, propio);
            submenu = &propio;
        }
        if (submenu) {
            auto* hijo = new wxMenu;
            Crea_Menu(*hijo, *submenu, teclas);
            const bool vacio = hijo->GetMenuItemCount() == 0;
            menu.AppendSubMenu(hijo, Etiqueta(item, true))->Enable(!vacio);
        } else if (item.id > 0) {
            const bool marcable = ComandaMarcable(item.id);
            wxString texto = Etiqueta(item, false);
            if (const TItemComanda* t = Tecla_de(item, teclas))
                if (const std::string tecla = teclas::Texto_Menu(t->tecla); !tecla.empty())
                    texto << "\t" << tecla;
            menu.Append(Nueva(item, marcable), texto, wxString(), marcable ? wxITEM_CHECK : wxITEM_NORMAL);
        }
    }
    if (const size_t n = menu.GetMenuItemCount(); n && acaba_en_linea())
        menu.Destroy(menu.FindItemByPosition(n - 1));
}

void TMenuVarnoGPSCreator::Crea_MenuBar(wxMenuBar& barra, const TVectorComandas& comandas,
                                        const TVectorComandas& teclas) {
    while (barra.GetMenuCount()) delete barra.Remove(barra.GetMenuCount() - 1);
    for (const TItemComanda& item : comandas)
        if (item.submenu) {
            auto* menu = new wxMenu;
            Crea_Menu(*menu, *item.submenu, &teclas);
            barra.Append(menu, Etiqueta(item, true));
        }
}

void TMenuVarnoGPSCreator::Crea_Botones(wxToolBar& barra, const TVectorComandas& comandas) {
    barra.ClearTools();
    bool linea = true;
    for (const TItemComanda& item : comandas) {
        if (item.id == CMD_Separator) {
            if (!linea) barra.AddSeparator();
            linea = true;
            continue;
        }
        const wxBitmapBundle icono = Icono_Comanda(item.id, item.icono);
        if (item.id <= 0 || !icono.IsOk()) continue;
        linea = false;
        const bool marcable = ComandaMarcable(item.id);
        wxString nombre = Texto(item);
        if (nombre.EndsWith("...")) nombre.RemoveLast(3);
        if (const TItemComanda* t = Tecla_de(item, &CjtoComandas_Teclas))
            nombre << "  (" << teclas::Texto(t->tecla) << ")";
        barra.AddTool(Nueva(item, marcable), nombre, icono, Greyed(icono),
                      marcable ? wxITEM_CHECK : wxITEM_NORMAL, nombre);
    }
    barra.Realize();
}

void TMenuVarnoGPSCreator::Actualiza(wxMenu& menu) {
    for (wxMenuItem* item : menu.GetMenuItems()) {
        if (item->IsSubMenu()) {
            Actualiza(*item->GetSubMenu());
        } else if (const Entrada* e = Busca(item->GetId())) {
            const int estado = Estado ? Estado(e->id, e->param) : 0;
            if (const bool activa = estado & ComandaActiva; activa != item->IsEnabled()) item->Enable(activa);
            if (const bool marca = estado & ComandaMarcada; e->marcable && marca != item->IsChecked())
                item->Check(marca);
        }
    }
}

void TMenuVarnoGPSCreator::Actualiza(wxMenuBar& barra) {
    for (size_t i = 0; i < barra.GetMenuCount(); i++) Actualiza(*barra.GetMenu(i));
}

void TMenuVarnoGPSCreator::Actualiza(wxToolBar& barra) {
    for (size_t i = 0; i < barra.GetToolsCount(); i++) {
        const int item = barra.GetToolByPos(static_cast<int>(i))->GetId();
        const Entrada* e = Busca(item);
        if (!e) continue;
        const int estado = Estado ? Estado(e->id, e->param) : 0;
        barra.EnableTool(item, estado & ComandaActiva);
        if (e->marcable) barra.ToggleTool(item, estado & ComandaMarcada);
    }
}

int Tecla_Pulsada(const wxKeyEvent& e) {
    static constexpr struct {
        int wx, tecla;
    } teclas_wx[] = {{WXK_BACK, 8},
                     {WXK_TAB, 9},
                     {WXK_RETURN, 13},
                     {WXK_NUMPAD_ENTER, 13},
                     {WXK_ESCAPE, 27},
                     {WXK_SPACE, 32},
                     {WXK_PAGEUP, 33},
                     {WXK_PAGEDOWN, 34},
                     {WXK_END, 35},
                     {WXK_HOME, 36},
                     {WXK_LEFT, 37},
                     {WXK_UP, 38},
                     {WXK_RIGHT, 39},
                     {WXK_DOWN, 40},
                     {WXK_INSERT, 45},
                     {WXK_DELETE, 46},
                     {WXK_NUMPAD_MULTIPLY, 106},
                     {WXK_NUMPAD_ADD, 107},
                     {WXK_NUMPAD_SUBTRACT, 109},
                     {WXK_NUMPAD_DIVIDE, 111},
                     {'+', 187},
                     {'=', 187},
                     {',', 188},
                     {'-', 189},
                     {'.', 190}};
    const int k = e.GetKeyCode();
    int tecla = 0;
    if ((k >= 'A' && k <= 'Z') || (k >= '0' && k <= '9')) tecla = k;
    if (k >= WXK_F1 && k <= WXK_F24) tecla = 112 + k - WXK_F1;
    for (const auto& t : teclas_wx)
        if (t.wx == k) tecla = t.tecla;
    const bool con_mayusculas = k != '+' && k != '=';  // where "+" needs the shift key
    if (tecla)
        tecla |= (e.ShiftDown() && con_mayusculas ? teclas::Shift : 0) |
                 (e.ControlDown() ? teclas::Ctrl : 0) | (e.AltDown() ? teclas::Alt : 0);
    return tecla;
}

void TMenuVarnoGPSCreator::Init_Menu_VColor(TVectorComandas& comandas) {
    comandas.Vacia();
    for (const int id : {CMD_ColourByValue, CMD_LimitsOfColourScale}) comandas.Anyade_Comanda(id);
}

void ObtenSubMenu_Boton(TComandasVarnoGPS id, const char* param, TVectorComandas& comandas) {
    comandas.Vacia();
    if (id == recientes) {
        TConfigRecent& lista = Config->GetConfigRecent(param);
        lista.ReadRecents();
        for (int i = 0; i < lista.Numero(); i++)
            if (const TStringNomFitx nombre = lista[i]; nombre.strlen())
                comandas.Anyade_Comanda(reciente_1 + i, false, nombre.nom_fitx_ext(), param);
        return;
    }
    // What stands as a submenu below this command in one of the sets.
    for (const TVectorComandas* v : {&CjtoComandas_Botones, &CjtoComandas_Botones2D, &CjtoComandas_Botones3D})
        for (const TItemComanda& item : *v)
            if (item.id == id && item.submenu && item.param == param)
                return comandas.Anyade(*item.submenu, false);
}

void CreaMenuContextualToolBar(int tipo, TVectorComandas& comandas, TComandasVarnoGPS, const char*) {
    comandas.Vacia();
    comandas.Anyade_Comanda(editar_comandas, false, nullptr, DString() << tipo);
}

void ExecContextMenu(wxWindow* ventana, wxWindow*, const TVectorComandas& comandas, const TPointIG& punto,
                     TVisor_VarnoGPS* visor, bool) {
    TMenuVarnoGPSCreator creador(26000);
    wxMenu menu;
    creador.Crea_Menu(menu, comandas);
    if (!ventana || !menu.GetMenuItemCount()) return;
    creador.Actualiza(menu);
    const auto* control = dynamic_cast<TControl*>(ventana);
    const int item = ventana->GetPopupMenuSelectionFromUser(
        menu, wxPoint(punto.x, punto.y) / (control ? control->PointsPerUnit() : 1));
    const TMenuVarnoGPSCreator::Entrada* e = creador.Busca(item);
    if (e && e->id == CMD_Properties && visor && visor->DatosC)  // the window would close the panel
        visor->Ejecuta_Comanda_ObjD(e->id);
    else if (e && TMenuVarnoGPSCreator::Ejecuta)
        TMenuVarnoGPSCreator::Ejecuta(e->id, e->param);
}
