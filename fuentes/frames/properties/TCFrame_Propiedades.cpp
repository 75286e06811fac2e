#include "frames/properties/TCFrame_Propiedades.h"

#include "base/Platform.h"
#include "base/System.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/Fields.h"
#include "frames/properties/ElementEditing.h"
#include "frames/properties/TFrame_Propiedades.h"
#include "frames/shell/MainWindow.h"
#include "settings/TConfig.h"
#include "vcl/input/DragAndDrop.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/clipboard/TClipboardObjsVarno.h"

namespace {

constexpr double cierto = 0.5;

// A value is no command: whatever else stands there is taken for the name of a server.
void Abre_Direccion(const DString& valor) {
    DString url = valor;
    url.Saca_EspaciosTabs_AntesDespues();
    const auto empieza = [&](const char* t) { return url.strncmp(t) == 0; };
    if (!empieza("http://") && !empieza("https://") && !empieza("mailto:")) url = DString("http://") << url;
    if (valor.strlen()) Mac_ExecuteTask("", url, false);
}

void Abrevia(DString& camino) {
    TStringNomFitx corto(camino);
    DString docs;
    Config->GetDirMyDocs(docs);
    if (docs.strlen() && corto.Resta_Path(docs)) camino = corto;
}

}  // namespace

TCFrame_Propiedades::~TCFrame_Propiedades() {
    editor.onCambio = nullptr;
    delete frame;  // while what it refers to is still here
}

void TCFrame_Propiedades::Construct() {
    const DString abiertos = Config->Campos.Campos_Expandidos_Props.d_str();
    expandidos_ << abiertos;
    if (!abiertos.strlen()) {
        const int general = BuscaCampoRegistrado("WPT:general");
        for (const int campo : {188, general >= 0 ? general : 732, 2345, 2346})
            expandidos_.Anyade(TEnumCampo(campo));
    }
    editor.onCambio = [this] { Actu_Propiedades(); };
    frame = new TFrame_Propiedades(this, *this);
    Actu_Propiedades();
}

TFrame* TCFrame_Propiedades::GetFrame() { return frame; }
void TCFrame_Propiedades::GetTitle(DString& titulo) { NomComanda(CMD_Properties, titulo); }

void TCFrame_Propiedades::Init(TElementoGPS* e, TVisor_VarnoGPS* v, bool propio) {
    visor = v;
    propio_ = propio;
    ReInit(e);
}

void TCFrame_Propiedades::ReInit(TElementoGPS* e) {
    if (e == elemento) return Actu_Propiedades();
    EndEditors();
    elemento = e;
    tabla.Clear();
    Actu_Propiedades();
}

void TCFrame_Propiedades::EscapeCloses(wxWindow& form) {
    form.Bind(wxEVT_CHAR_HOOK, [this, &form](wxKeyEvent& e) {
        const bool leave = e.GetKeyCode() == WXK_ESCAPE && !e.HasAnyModifiers() && !editor.IsActive();
        leave ? void(form.Close()) : e.Skip();
    });
}

// ---- What happens in the window

void TCFrame_Propiedades::Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) {
    // What was removed may live on in the undo store.
    const TElementoGPS* e = elemento;
    const bool removable =
        e && (e->Tipo() == OBJ_Baliza || e->Tipo() == OBJ_Balizas || e->Tipo() == OBJ_Track ||
              e->Tipo() == OBJ_Ruta || e->Tipo() == OBJ_Conjunto || e->Tipo() == OBJ_Mapa ||
              e->Tipo() == OBJ_Amigo || e->Tipo() == OBJ_Amigo_Mensaje);
    const auto* several = dynamic_cast<const TElementoGPSMultipleProps*>(e);
    const bool gone = (removable && !e->padre) || (several && !several->elems.Numero());
    ReInit(gone && !propio_ ? nullptr : elemento);
}

void TCFrame_Propiedades::Set_Seleccionado(TElementoGPS& e, long long) {
    if (!propio_) ReInit(&e);
}

void TCFrame_Propiedades::InvalidateAll(const TTipoInvalidate*) {
    if (frame) frame->Actualiza();
}

void TCFrame_Propiedades::NewPosition() {
    constexpr double kBetweenReadingsMs = 900;
    const TElementoGPS* e = elemento;
    const bool live = e && (e->Tipo() == OBJ_Movil || e->Tipo() == OBJ_Navigation_Preview);
    if (!live || editor.IsActive() || GetTickCountAdvD() - liveReadAt_ < kBetweenReadingsMs) return;
    liveReadAt_ = GetTickCountAdvD();
    Actu_Propiedades();
}

// ---- Rows

bool TCFrame_Propiedades::Retorna_Val_Campo_Global(TElementoGPS& e, TEnumCampo campo, TValCampo& val) {
    return e.Retorna_Val_Campo_Global1(campo, val, false, true) && val.comun;
}

void TCFrame_Propiedades::Actu_Propiedades(int campo) {
    const int scroll = tabla.scroll;
    const TEnumCampo sel = campo >= 0 ? TEnumCampo(campo) : tabla.GetSelected();
    tabla.Clear();
    if (TElementoGPS* e = elemento) {
        TCampos campos;
        e->Obten_Campos_Props(campos);
        e->InflaSubCampos(campos);
        Anyade_Campos(campos, 0, *e);
        tabla.Done();
        if (sel >= 0) tabla.SetSelected(sel);
        tabla.scroll = scroll;
    }
    Actu_Nav();
    if (frame) frame->Actualiza();
}

void TCFrame_Propiedades::Anyade_Campos(const TCampos& campos, int nivel, TElementoGPS& e) {
    constexpr int max_nivel = 10;  // elements may refer to each other
    for (const TDatosCampo& d : campos) {
        if (!e.Campo_Global_Visible(d.campo)) continue;
        TPropertyItemZKV& fila = tabla.AddItem(nivel);
        Rellena_Fila(fila, d, e);
        if (nivel >= max_nivel) continue;
        if (d.subcampos) Anyade_Campos(*d.subcampos, nivel + 1, e);
        if (TElementoGPS* sub = e.Retorna_Val_Campo_Elemento(d.campo); sub && sub != &e) {
            TCampos suyos;
            sub->Obten_Campos_Props(suyos);
            sub->InflaSubCampos(suyos);
            Anyade_Campos(suyos, nivel + 1, *sub);
        }
    }
}

void TCFrame_Propiedades::Rellena_Fila(TPropertyItemZKV& fila, const TDatosCampo& d, TElementoGPS& e) {
    fila.campo = d.campo;
    fila.elemento = &e;
    if (d.etiqueta.strlen())
        fila.nombre = d.etiqueta;
    else
        Nombre_Campo(d.campo, fila.nombre, 1);
    Hint_Campo(d.campo, fila.hint);
    AlturaProps_Campo(d.campo, fila.alto_fila, fila.alto_linea);
    TValCampo val;
    fila.con_valor = Retorna_Val_Campo_Global(e, d.campo, val);
    fila.valor = val.texto;
    fila.editable = e.Campo_Global_Editable(d.campo) && TPropertyEditorZKV::Hay_Editor(e, d.campo);
    fila.expandido = expandidos_.Busca(d.campo) >= 0;
    fila.borrable = e.PropiedadDeleteable(d.campo);
    if (fila.con_valor && e.HayPintaPropiedad(d.campo))
        fila.pinta = [](TEnumCampo campo, TElementoGPS* de, IDC& dc, const TRectIG& r, const TColorIG& fondo,
                        const TColorIG& tinta) {
            TColorIG f = fondo, t = tinta;
            if (de) de->PintaPropiedad(dc, r, f, t, campo, nullptr, true);
        };
    switch (e.Magnitud_Campo(d.campo)) {
        case MAG_Booleano:
            fila.check = val.valor > cierto ? 1 : 2;
            break;
        case MAG_Campo_Comanda:
            fila.boton = true;
            break;
        case MAG_Path:
            fila.texto_visible = val.texto;
            Abrevia(fila.texto_visible);
            break;
        case MAG_Nombre_Fichero:
            if (val.texto.strncmp("http://") == 0 || val.texto.strncmp("https://") == 0) break;
            fila.texto_completo = val.texto;
            fila.texto_visible = TStringNomFitx(val.texto).nom_fitx_ext();
            break;
        case MAG_Texto_Cifrado:
            fila.oculto = 1;
            [[fallthrough]];
        case MAG_Texto:
            fila.enlace = true;
            break;
        case MAG_Void:
            fila.titulo = true;
            break;
        default:
            break;
    }
}

// ---- The elements beside this one

static int Hermanos(TElementoGPS* e, VectorP<TElementoGPS>& lista) {  // its place among them, -1: none
    TElementoGPS* padre = e ? e->GetPadre() : nullptr;
    if (padre) padre->ObtenHijos_Adv(lista, nullptr);
    return lista.Busca_Numero(e);
}

void TCFrame_Propiedades::Actu_Nav() {
    nav.Clear();
    TElementoGPS* e = elemento;
    if (!e) return;
    e->Nom__Elemento(nav.nombre);
    VectorP<TElementoGPS> hermanos(100, 100, false);
    const int i = Hermanos(e, hermanos);
    nav.SetNav(i + 1, i < 0 ? 1 : hermanos.Numero());
}

void TCFrame_Propiedades::Otro_Elemento(int paso) {
    VectorP<TElementoGPS> hermanos(100, 100, false);
    const int i = Hermanos(elemento, hermanos);
    if (i < 0 || !hermanos.Existe(i + paso)) return;
    TElementoGPS* otro = &hermanos[i + paso];
    ReInit(otro);
    if (!propio_) Selecciona_Objeto(otro);
}

// ---- Mouse

void TCFrame_Propiedades::OnMouseDown(const TPointIG& p, int) {
    EndEditors();
    TEnumCampo campo;
    int expande;
    const bool repinta = tabla.MouseDown(p, campo, expande);
    if (expande) {
        expandidos_.Elimina(campo);
        if (expande > 0) expandidos_.Anyade(campo);
        DString abiertos;
        expandidos_ >> abiertos;
        Config->Campos.Campos_Expandidos_Props = abiertos.strlen() ? abiertos : DString(",");
    }
    if (repinta) frame->Invalidate2();
}

void TCFrame_Propiedades::OnMouseMove(const TPointIG& p, bool pulsado) {
    int cursor = 0;
    if (tabla.MouseMove(p, pulsado, cursor)) frame->Invalidate2();
    frame->Pon_Cursor(cursor);
}

void TCFrame_Propiedades::OnMouseUp(const TPointIG& p, int boton) {
    TEnumCampo campo;
    int accion;
    if (tabla.MouseUp(p, campo, accion)) frame->Invalidate2();
    const TPropertyItemZKV* fila = tabla.Seleccionada();
    if (boton != 1 || !fila) return;
    if (accion == AP_Check)
        Cambia_Valor(TValCampo(fila->check == 1 ? 0 : 1, "", nullptr));
    else if (accion == AP_Editar)
        frame->Start_Editor(0);
    else if (accion == AP_Borrar)
        ClearValue();
    else if (accion == AP_Enlace)
        Abre_Direccion(fila->valor);
}

void TCFrame_Propiedades::OnMouseDblClk() {
    const TPropertyItemZKV* fila = tabla.Seleccionada();
    if (!fila || !fila->editable) return;
    if (fila->check)
        Cambia_Valor(TValCampo(fila->check == 1 ? 0 : 1, "", nullptr));
    else
        frame->Start_Editor(0);
}

void TCFrame_Propiedades::OnMouseLeave() {
    if (tabla.MouseLeave()) frame->Invalidate2();
}

bool TCFrame_Propiedades::OnMouseWheel(int giro) {
    if (editor.IsActive()) return true;
    if (tabla.MouseWheel(-giro)) frame->Actualiza();
    return true;
}

// Writes the selected row's field.
void TCFrame_Propiedades::Cambia_Valor(TValCampo val) {
    const TPropertyItemZKV* fila = tabla.Seleccionada();
    TElementoGPS* e = fila ? fila->elemento : nullptr;
    if (!TPropertyEditorZKV::Verifica_Elem_Modificable(e, fila ? fila->campo : TEnumCampo{})) return;
    if (val.texto.strlen() == 0 && fila->check) val.texto << int(val.valor);
    Modifica_Campo_Global3(*e, fila->campo, val);
    Actu_Propiedades();
}

void TCFrame_Propiedades::ClearValue() {
    if (const TPropertyItemZKV* fila = tabla.Seleccionada(); fila && fila->borrable) Cambia_Valor({});
}

TElementoGPS* TCFrame_Propiedades::GetElem2() const {
    const TPropertyItemZKV* fila = tabla.Seleccionada();
    TElementoGPS* e = fila ? fila->elemento : nullptr;
    return e && e->Campo_Global_Editable(fila->campo) ? e : nullptr;  // also where there is no editor
}

// ---- What is dropped on a row becomes its value

bool TCFrame_Propiedades::DragOver(TDragDropDataZKV& datos) {
    datos.accept = elemento && !datos.source;
    return datos.accept;
}

bool TCFrame_Propiedades::DropFiles(TDragDropDataZKV& datos) {
    const DString texto = datos.files.Numero() ? DString(datos.files[0]) : datos.text;
    if (!elemento || datos.source || !texto.strlen() || frame->FilaEn({datos.X, datos.Y}) < 0) return false;
    TElementoGPS* e = GetElem2();
    if (e) editor.PasteStr(*e, GetSelCampo(), texto);
    return e;
}

// ---- Commands

bool TCFrame_Propiedades::Mio() const {
    for (const wxWindow* w = wxWindow::FindFocus(); w; w = w->GetParent())
        if (w == this) return elemento;
    return false;
}

int TCFrame_Propiedades::Estado_Comanda(int id, const char*) {
    if (!Mio()) return -1;
    switch (id) {
        case CMD_Paste:
            return ComandaVisible |
                   (GetElem2() && visor && visor->Tool<TClipboardObjsVarno>().Paste_Enabled_Text()
                        ? ComandaActiva
                        : 0);
        case CMD_MakeDefault:
            return ComandaVisible | (elemento->PuedePredeterminar() ? ComandaActiva : 0);
        case CMD_SaveAsWebPage:
        case CMD_Copy:
        case ActionCopiaValor:
        case CMD_ShowInFileBrowser:
            return ComandaVisible | ComandaActiva;
        default:
            return -1;
    }
}

bool TCFrame_Propiedades::Ejecuta_Comanda(int id, const char*) {
    if (!Mio() || editor.IsActive()) return false;
    switch (id) {
        case CMD_SaveAsWebPage:
            frame->MenuExportWEBClick();
            return true;
        case CMD_Copy:
        case ActionCopiaValor:
            frame->MenuCopyClick();
            return true;
        case CMD_Paste:
            frame->MenuPasteClick();
            return true;
        case CMD_ShowInFileBrowser:
            frame->MenuViewExplorerClick();
            return true;
        case CMD_MakeDefault:
            elemento->Predeterminar();
            Modificado_Objetos(elemento);
            return true;
        default:
            return false;
    }
}
