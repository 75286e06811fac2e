#include "frames/properties/TPropertyEditorZKV.h"

#include "base/System.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/SelectDirectory.h"
#include "dialogs/choosers/TForm_Seleccion_Campos.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/SignatureQuestion.h"
#include "elements/TElementoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/properties/ElementEditing.h"
#include "frames/shell/MainWindow.h"
#include "geo/positions/TPuntoCoord.h"
#include "geo/positions/TPuntoGrados.h"
#include "tracks/TVolGPS.h"
#include "view/TVisor_VarnoGPS.h"

// Lists stand in PropertyLists.cpp.

namespace {

enum { TeclaEnter = 13, TeclaEscape = 27 };
constexpr int ancho_fecha = 140;  // at least

// These open although the user has begun to type.
bool Admite_Tecla(TEnumTipoMagnitudes m, TEnumCampo campo) {
    switch (m) {
        case MAG_Tiempo:
        case MAG_Escala_Mapa:
        case MAG_Color:
        case MAG_Fecha:
        case MAG_Coordenada:
        case MAG_Icono:
        case MAG_Booleano:
        case MAG_Contenedor:
        case MAG_Nombre_Fichero:
        case MAG_Tipo_Letra:
        case MAG_Tipo_Relleno:
        case MAG_Tipo_Linea:
        case MAG_Tipo_Proyeccion:
        case MAG_Imagen:
        case MAG_Icono_3D:
        case MAG_Hora:
        case MAG_Hipsometrico:
            return false;
        default:
            return campo != CAMPO_NavNextSymbol;
    }
}

// Where the slider of such a number ends; 0: it has none.
int SliderEnd(TEnumTipoMagnitudes m) {
    constexpr int kFullTurn = 360, kWhole = 100, kInvisible = 255;
    return m == MAG_Angulo          ? kFullTurn
           : m == MAG_Porcentaje    ? kWhole
           : m == MAG_Transparencia ? kInvisible
                                    : 0;
}

// These are edited in a dialog of their own only.
bool Quiere_Dialogo(TEnumTipoMagnitudes m) {
    switch (m) {
        case MAG_Coordenada:
        case MAG_Coordenada_Angulo:
        case MAG_Coordenada_Proyeccion:
        case MAG_Tipo_Proyeccion:
        case MAG_Direccion:
        case MAG_Hipsometrico:
        case MAG_Tipo_Letra:
            return true;
        default:
            return false;
    }
}

void Coloca(wxWindow& w, const TRectIG& r) { w.SetSize(r.left, r.top, r.Ancho(), r.Alto()); }

template <class T>
bool Abierto(const wxWeakRef<T>& control) {
    return control && control->IsShown();
}

template <class T>
void Cierra(const wxWeakRef<T>& control) {
    if (control) control->Hide();
}

template <class T>
T* Nuevo(wxWeakRef<T>& control, TControl& padre) {
    if (!control) control = new T;
    control->Parent = &padre;
    return control;
}

}  // namespace

TPropertyEditorZKV::TPropertyEditorZKV() : TwxVCLform(nullptr) { f_lista_.Create("Tahoma", 15, 1, false); }

TPropertyEditorZKV::~TPropertyEditorZKV() {
    onCambio = nullptr;
    ControlExit();
    delete memo_.get();
    delete combo_.get();
    delete barra_.get();
    delete fecha_.get();
}

IDCcoord* TPropertyEditorZKV::Contexto() const { return visor_ ? &visor_->idc : nullptr; }

// ---- What may be changed

bool TPropertyEditorZKV::Verifica_Elem_Modificable(TElementoGPS* e, TEnumCampo campo) {
    if (!e || !e->Campo_Global_Editable(campo)) return false;
    const bool ofPoint = e->Tipo() == OBJ_Punto_Track && e->padre;
    TElementoGPS& file = ofPoint ? *e->padre : *e;
    const bool breaksSignature =
        file.Tipo_Firma() == TVolGPS::kForeignSignature && (ofPoint || TVolGPS::IsSignedField(campo));
    return !breaksSignature || (!file.EsSoloLectura() && AskToLoseSignature(file));
}

bool TPropertyEditorZKV::Hay_Editor(TElementoGPS& e, TEnumCampo campo) {
    const TEnumTipoMagnitudes m = e.Magnitud_Campo(campo);
    if (m == MAG_Contenedor) return false;
    if (m == MAG_Escala_Mapa) return e.Hay_Lista_Campo(campo);
    return !Quiere_Dialogo(m) || Dialogos.contains(m);
}

void TPropertyEditorZKV::Modifica_Campo_Global2(TValCampo& val, bool avisa) {
    static bool dentro = false;  // a change may cause others
    TElementoGPS* e = elemento_;
    if (!e || dentro) return;
    dentro = true;
    Modifica_Campo_Global3(*e, campo_, val);
    if (avisa) Cambiado();
    dentro = false;
}

void TPropertyEditorZKV::Paste(TElementoGPS& e, TEnumCampo campo) {
    DString texto;
    Clipboard_GetTextBuf(texto);
    PasteStr(e, campo, texto);
}

void TPropertyEditorZKV::PasteStr(TElementoGPS& e, TEnumCampo campo, const DString& texto) {
    if (!Verifica_Elem_Modificable(&e, campo)) return;
    elemento_ = &e;
    campo_ = campo;
    magnitud_ = e.Magnitud_Campo(campo);
    TValCampo val(texto.atof(true), texto, nullptr);
    if (magnitud_ == MAG_Coordenada || magnitud_ == MAG_Coordenada_Angulo) {
        TPuntoGrados p;
        DString error;
        if (!p.LeeEx(texto, error)) return;
        constexpr auto posicion = CAMPO_WaypointCoordinates;
        e.Retorna_Val_Campo_Global1(posicion, val, false, true);
        auto* punto = static_cast<TPuntoCoord*>(val.objeto);
        if (!punto) return;
        Recuerda_Elemento(e);
        punto->Set_Grados(p.x, p.y);  // a pasted text tells no altitude
        e.TeModifique();
    }
    Modifica_Campo_Global2(val, true);
}

// ---- Opening

bool TPropertyEditorZKV::Activate(const TRectIG& r, TElementoGPS* e, TEnumCampo campo, TControl& padre,
                                  TVisor_VarnoGPS* visor, int tecla) {
    ControlExit();
    if (!Verifica_Elem_Modificable(e, campo) || !Hay_Editor(*e, campo)) return false;
    visor_ = visor;
    padre_ = &padre;
    elemento_ = e;
    campo_ = campo;
    magnitud_ = e->Magnitud_Campo(campo);
    if (tecla && !Admite_Tecla(magnitud_, campo)) return false;
    TValCampo val;
    e->Retorna_Val_Campo_Global1(campo, val, false, true);
    if (EditFieldList()) return true;
    switch (magnitud_) {
        case MAG_Campo_Comanda:
            return Ejecuta_Boton();
        case MAG_Path:
            return Elige_Carpeta(val), true;
        case MAG_Nombre_Fichero:
        case MAG_Imagen:
        case MAG_Icono_3D:
            return Elige_Fichero(val), true;
        case MAG_Angulo:
        case MAG_Porcentaje:
        case MAG_Transparencia:
            if (tecla && (tecla < '0' || tecla > '9')) return false;
            tecla ? Abre_Texto(r, val.texto, tecla) : Abre_Barra(r, val, SliderEnd(magnitud_));
            break;
        case MAG_Tiempo:
        case MAG_Hora:
            Abre_Fecha(r, val, dtkTime);
            break;
        case MAG_Fecha:
            Abre_Fecha(r, val, dtkDate);
            break;
        default:
            if (Quiere_Dialogo(magnitud_)) return Ejecuta_Dialogo(val);
            if (campo == CAMPO_NavNextSymbol) return Elige_Fichero(val), true;
            if (!Abre_Lista(r, val)) Abre_Texto(r, val.texto, tecla);
    }
    return true;
}

// False: the field is no list of fields.
bool TPropertyEditorZKV::EditFieldList() {
    TstringConfig* offered = nullptr;
    TstringConfigRtng* chosen = nullptr;
    if (!elemento_->Get_DataField_List(campo_, offered, chosen)) return false;
    if (TForm_Seleccion_Campos().Ejecuta_Generico(*offered, *chosen)) Cambiado(), Modificado_Objetos(nullptr);
    return true;
}

bool TPropertyEditorZKV::Ejecuta_Boton() {
    DString param;
    const int comanda = elemento_->GetComandaCampo(campo_, param);
    if (comanda < 0 || !VentanaPrincipal) return false;
    VentanaPrincipal->Ejecuta_Comanda(comanda, param);
    return true;
}

bool TPropertyEditorZKV::Ejecuta_Dialogo(TValCampo& val) {
    const TDialogo dialogo = Dialogos[magnitud_];
    int steps = val.objeto || magnitud_ == MAG_Tipo_Letra ? Recuerda_Elemento(*elemento_) : 0;
    if (!dialogo(*elemento_, campo_, val)) {
        for (; steps > 0 && elemento_; steps--) DatosAbiertos()->undo.UndoCancel(*elemento_);
        return false;
    }
    Modifica_Campo_Global2(val, true);
    if (elemento_ && magnitud_ == MAG_Coordenada) elemento_->TeModifique();
    return true;
}

bool TPropertyEditorZKV::Elige_Carpeta(TValCampo& val) {
    DString titulo;
    Nombre_Campo(campo_, titulo, 1);
    if (!SelectDirectory(nullptr, titulo, val.texto)) return false;
    Modifica_Campo_Global2(val, true);
    if (elemento_) elemento_->TeModifique();
    return true;
}

bool TPropertyEditorZKV::Elige_Fichero(TValCampo& val) {
    ETipoArchivo tipo = TA_Cualquiera;
    const char* titulo = "";
    if (campo_ == CAMPO_TrackPolar)
        tipo = TA_Polares;
    else if (campo_ == CAMPO_WaypointsDatabaseName)
        tipo = TA_DBF;
    else if (campo_ == CAMPO_AlarmSoundFile)
        tipo = TA_Sonidos;
    else if (magnitud_ == MAG_Icono_3D)
        tipo = TA_Iconos3D;
    else if (campo_ == CAMPO_NavNextSymbol ||
             (magnitud_ == MAG_Imagen && (campo_ < CAMPO_AttachmentSlot0 || campo_ > CAMPO_AttachmentSlot10)))
        tipo = TA_ImagenExportar, titulo = PtrIdiomaDef->Menu[138];  // "Choose a picture"

    DString carpeta = TStringNomFitx(val.texto).Obten_Carpeta();
    const TElementoGPS* fichero = elemento_->GetPersistentElem();
    if (!carpeta.strlen() && fichero && TFitxUtils::Verifica_Existencia_Archivo(fichero->nombre))
        carpeta = fichero->nombre.Obten_Carpeta();
    TStringNomFitx nombre;
    if (!Get_Nombre_Archivo(tipo, nombre, GNA_Abrir, titulo, nullptr, carpeta)) return false;
    val.texto = nombre;
    Modifica_Campo_Global2(val, true);
    return true;
}

// ---- Controls

void TPropertyEditorZKV::Abre_Texto(const TRectIG& r, const DString& texto, int tecla) {
    const bool nuevo = !memo_;
    TMemo* memo = Nuevo(memo_, *padre_);
    if (nuevo) {
        memo->OnExit.AddEvent_RunTime(UEventFuncts(&TPropertyEditorZKV::MemoExit, this));
        memo->OnKeyDown.AddEvent_RunTime(UEventFuncts(&TPropertyEditorZKV::MemoKeyDown, this));
    }
    Coloca(*memo, r);
    texto_previo_ = texto;
    memo->ChangeValue(tecla ? wxString(wxUniChar(tecla)) : wxString(texto));
    memo->Show();
    memo->wxTextCtrl::SetFocus();
    if (tecla)
        memo->SetInsertionPointEnd();
    else
        memo->SelectAll();
}

void TPropertyEditorZKV::Abre_Barra(const TRectIG& r, const TValCampo& val, int max) {
    const bool nueva = !barra_;
    TTrackBar* barra = Nuevo(barra_, *padre_);
    if (nueva) barra->OnChange.AddEvent_RunTime(UEventFuncts(&TPropertyEditorZKV::TrackBarChange, this));
    TRectIG sitio = r;
    sitio.left = std::min(r.left + padre_->Ventana()->GetTextExtent(val.texto).x + 4, r.right - 20);
    sitio.Inflate(0, std::max(barra->GetBestSize().y - sitio.Alto() + 1, 0) / 2);
    Coloca(*barra, sitio);
    barra->Min = 0;
    barra->Max = max;
    barra->Position = std::clamp(val.AsInteger(), 0, max);
    barra->Show();
    barra->wxSlider::SetFocus();
}

void TPropertyEditorZKV::Abre_Fecha(TRectIG r, const TValCampo& val, TDateTimeKind tipo) {
    const bool nueva = !fecha_;
    TDateTimePicker* fecha = Nuevo(fecha_, *padre_);
    if (nueva) fecha->OnChange.AddEvent_RunTime(UEventFuncts(&TPropertyEditorZKV::FechaChange, this));
    r.Inflate(0, 4);
    fecha->SetKind(tipo);
    r.left = std::max(std::min(r.left, r.right - ancho_fecha), 0);
    Coloca(*fecha, r);
    TTemps t(val.valor);
    if (val.valor <= 1) t.Set_Ahora();
    fecha->SetTemps(t);
    fecha->Show();
    fecha->wxPanel::SetFocus();
}

void TPropertyEditorZKV::MemoKeyDown(TvclObject*, unsigned short& tecla, TShiftState) {
    if (tecla != TeclaEscape && tecla != TeclaEnter) return;
    if (tecla == TeclaEnter && magnitud_ == MAG_Memo) {  // a new line
        memo_->SetSize(memo_->GetSize() + wxSize(0, 20));
        return;
    }
    tecla = 0;
    ControlExit();
}

// The element follows the slider at once, which is no edit to be undone for each step.
void TPropertyEditorZKV::TrackBarChange(TvclObject*) {
    if (!elemento_ || !Abierto(barra_)) return;
    const int posicion = barra_->Position;
    TValCampo val(posicion, DString() << posicion, nullptr);
    val.unidad = Unidades.Unidad_Por_Defecto(magnitud_);
    val.Cambia_Unidades_SI(campo_);
    DString error;
    elemento_->Modifica_Campo_Global2(campo_, val, error);
    Cambiado();
    if (VentanaPrincipal) VentanaPrincipal->InvalidateAll(nullptr);
}

void TPropertyEditorZKV::FechaChange(TvclObject*) {
    if (!Abierto(fecha_)) return;
    TTemps t;
    fecha_->GetTemps(t);
    TValCampo val(t.Segs1970(), "", nullptr);
    t.A_str_aaaa_mm_dd_hora(val.texto);
    Modifica_Campo_Global2(val, true);
}

bool TPropertyEditorZKV::IsActive() const {
    return Abierto(memo_) || Abierto(combo_) || Abierto(barra_) || Abierto(fecha_);
}

void TPropertyEditorZKV::Resize(const TRectIG& r) {
    if (Abierto(memo_)) Coloca(*memo_, r);
    if (Abierto(combo_)) Coloca(*combo_, r);
    if (Abierto(barra_)) Coloca(*barra_, r);
}

void TPropertyEditorZKV::ControlExit() {
    if (!IsActive()) return;
    // The keys go to the table again, unless the user has gone elsewhere.
    wxWindow *ventana = padre_->Ventana(), *foco = wxWindow::FindFocus();
    while (foco && foco != ventana) foco = foco->GetParent();
    if (foco) ventana->SetFocus();
    if (Abierto(memo_)) {
        const DString texto(memo_->GetValue());
        Cierra(memo_);
        TValCampo val(texto.atof(true), texto, nullptr);
        if (const int end = SliderEnd(magnitud_); end && (val.valor < 0 || val.valor > end))
            (val.texto = "") << int(val.valor = std::clamp<double>(val.valor, 0, end));
        if (!(texto == texto_previo_)) Modifica_Campo_Global2(val, true);
    }
    if (Abierto(combo_)) {
        Cierra(combo_);
        LeeCombo();
    }
    if (Abierto(fecha_)) {
        Cierra(fecha_);
        Cambiado();
    }
    if (Abierto(barra_)) {
        Cierra(barra_);
        Cambiado();
    }
}
