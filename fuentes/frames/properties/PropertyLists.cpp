// The lists from which one chooses a field's value, and how their entries look.
#include <cmath>

#include "base/System.h"
#include "base/TRegistroUsuario.h"
#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDC.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/TElementoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/properties/TPropertyEditorZKV.h"
#include "geo/colours/FillStyles.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "vcl/painting/TCanvas.h"
#include "view/MapScales.h"
#include "view/Messages.h"
#include "waypoints/TBasedatosDespegues.h"

namespace {

enum { TeclaEnter = 13, TeclaArriba = 38, TeclaAbajo = 40 };
enum { SinFondo = 4, Middle = 4 };
constexpr int dato_textura = -2;

bool Es_Icono_Wpt(int campo) { return campo == CAMPO_WaypointIcon || campo == CAMPO_LineIcon; }

// Colours stand in the list as "^" and their number, perhaps with "|" and a name.
bool Es_Color(const DString& entrada) { return entrada[0] == '^'; }

DString Nombre_Icono(const DString& entrada) { return TStringNomFitx(entrada).nom_fitx_sinext(); }

char Mayuscula(int c) { return char(c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c); }

void Rellena(IDC& dc, const TRectIG& r, const TColorIG& color) {
    dc.SetPen(color);
    dc.SetBrush(color);
    dc.Rectangle(r);
}

TPuntoCoord StartOf(const TElementoGPS* e) {
    const auto* track = dynamic_cast<const TVolGPS*>(e);
    TPuntoCoord start;
    return track && track->Primer_Punto_ValidoXY(start) ? start : TPuntoCoord();
}

}  // namespace

// ---- Filling

int TPropertyEditorZKV::Combo_AddObject(const DString& texto, double dato, TDibIG* dib) {
    valores_.Anyade(new TValCampo(float(dato), texto, dib));
    return valores_.Numero() - 1;
}

void TPropertyEditorZKV::Combo_SetSelection(int i) { ultima_ = i; }

// The known take-off sites, the nearest first; another one may be typed.
void TPropertyEditorZKV::Rellena_Combo_Despegues(const TRectIG& r, const DString& value) {
    VectorS<DString> names, labels;
    BasedatosDespegues.Obten_Todos(names, labels, StartOf(elemento_), true);
    Crea_Combo(r, false);
    for (int i = 0; i < names.Numero(); i++) {
        Combo_AddObject(names[i], i);
        combo_->Items->Add(labels[i]);
    }
    combo_->ChangeValue(texto_previo_ = value);
    combo_->TControl::Visible = true;
    combo_->wxOwnerDrawnComboBox::SetFocus();
}

void TPropertyEditorZKV::Lee_Edit_Combo() {
    const int chosen = combo_->FindString(combo_->GetValue(), true);
    if (chosen < 0 && combo_->IsShown()) return;  // it is still being typed
    const DString name = valores_.Existe(chosen) ? valores_[chosen].texto : DString(combo_->GetValue());
    if (std::exchange(texto_previo_, name) == name) return;
    TValCampo val(0, name, nullptr);
    Modifica_Campo_Global2(val, true);
    const TPuntoCoord start = StartOf(elemento_);
    if (name.strlen() && start.Rellenado() && !BasedatosDespegues.Busca_Despegue(start, name) &&
        AskYesNo(WithName(PtrIdiomaDef->Vuelos[163], name)))  // "Add %s to the known take-off sites?"
        BasedatosDespegues.Anyade_Despegue(start, name);
}

bool TPropertyEditorZKV::Abre_Lista(const TRectIG& r, const TValCampo& val) {
    valores_.Vacia();
    ultima_ = -1;
    if (campo_ == CAMPO_TrackStartingPlace) return Rellena_Combo_Despegues(r, val.texto), true;
    bool dibujada = true;
    switch (magnitud_) {
        case MAG_Color:
            Rellena_Combo_Colores(val.texto);
            break;
        case MAG_Escala_Mapa:
            Rellena_Combo_Zooms(val.valor);
            break;
        case MAG_Icono:
            Rellena_Combo_Iconos(val.texto);
            break;
        case MAG_Tipo_Relleno:
            Rellena_Combo_Relleno(val.AsInteger(), campo_ == CAMPO_LineFillStyle);
            break;
        case MAG_Tipo_Linea:
            Rellena_Combo_Tipo_Lineas(val, campo_ == CAMPO_LineStyle, campo_ == CAMPO_TrackLineStyle);
            break;
        case MAG_Booleano:
            for (const auto& palabra : {TIdiomaWindows::No, TIdiomaWindows::Si}) {
                DString t = palabra.c_str();
                t.Elimina_Umpersand();
                Combo_AddObject(t, valores_.Numero());
            }
            Rellena_Combo_Valores(val);
            dibujada = false;
            break;
        default:
            if (!elemento_->Get_Lista_Campo(Contexto(), campo_, valores_)) return false;
            Rellena_Combo_Valores(val);
            dibujada = false;
    }
    Crea_Combo(r, dibujada);
    Combo_Activate();
    return true;
}

void TPropertyEditorZKV::Rellena_Combo_Valores(const TValCampo& val) {
    for (const bool por_numero : {true, false})
        for (int i = 0; i < valores_.Numero(); i++)
            if (por_numero ? std::abs(valores_[i].valor - val.valor) < 1e-6 : valores_[i].texto == val.texto)
                return Combo_SetSelection(i);
}

void TPropertyEditorZKV::Anyade_Color(const TColorIG& color, bool elige, const char* nombre) {
    DString entrada = "^";
    entrada << color.color;
    if (nombre) entrada << "|" << nombre;
    const int i = Combo_AddObject(entrada, color.color);
    if (elige) Combo_SetSelection(i);
}

void TPropertyEditorZKV::Anyade_Color_Sistema(int codigo) {
    TColorIG color;
    color.LeeColorSistemaWin(codigo);
    DString nombre;
    color.GetColorName(nombre);
    Anyade_Color(color, false, nombre);
}

void TPropertyEditorZKV::Rellena_Combo_Colores(const DString& valor) {
    const int campo = campo_;
    // "Transparent"
    const char* ninguno = campo == CAMPO_WaypointBackgroundColour ? PtrIdiomaDef->DudazUZI[54]
                          : campo == CAMPO_LineColour || campo == CAMPO_LineFillColour
                              ? PtrIdiomaDef->Mapas[164]                                       // "Not set"
                          : campo == CAMPO_MapTransparentColour ? PtrIdiomaDef->DudazUZI[163]  // "None"
                                                                : nullptr;
    if (ninguno && Combo_AddObject(ninguno, 0) >= 0 && valor == ninguno) Combo_SetSelection(0);

    const TColorIG actual = uint32_t(valor.atoi64());
    const TColorIG *ini = TColoresIG::predeterminados, *fin = ini + TColoresIG::num_colores_predeterminados;
    if (ultima_ < 0 && std::find(ini, fin, actual) == fin) Anyade_Color(actual, true);
    for (const TColorIG* c = ini; c != fin; c++) Anyade_Color(*c, ultima_ < 0 && *c == actual);
    Combo_AddObject(PtrIdiomaDef->DudazUZI[119], 0);  // "Other colour..."
    if (Registro.EsModoProto())
        for (const int codigo : {15, 5, 8, 13, 14, 7, 4}) Anyade_Color_Sistema(codigo);
}

void TPropertyEditorZKV::Rellena_Combo_Zooms(double escala) {
    const bool finest = campo_ == CAMPO_MapShowFromScale || campo_ == CAMPO_LayerShowFromScale;
    Crea_Lista_Escalas_Norm(Contexto(), valores_, escala, finest);
    Rellena_Combo_Valores(TValCampo(escala, "", nullptr));
}

void TPropertyEditorZKV::Rellena_Combo_Iconos(const DString& valor) {
    bool de_waypoints = false;
    switch (int(campo_)) {
        case CAMPO_TrackIcon:
            CacheBMP->Get_Lista_Iconos_Tracks(valores_, true);
            break;
        case CAMPO_MobileIcon:
            CacheBMP->Get_Lista_Iconos_Pointers(valores_, true);
            break;
        case CAMPO_NavIcon:
            CacheBMP->Get_Lista_Iconos_PuntTracks(valores_, true);
            break;
        default:
            if (elemento_->Get_Lista_Campo(Contexto(), campo_, valores_)) break;
            de_waypoints = true;
            TStringNomFitx pack = elemento_->GetPathIcons();
            if (pack.es_extension("zip") && !pack.Path_Absoluto()) pack.Set_Path_ExeD("symbols");
            if (pack.strlen())
                CacheBMP->Get_Lista_Iconos(pack, valores_, true, true);
            else
                CacheBMP->Get_Lista_Iconos_Wpts(valores_, true, true);
    }
    const char* por_defecto = PtrIdiomaDef->Balizas[26];  // "No icon"
    if (de_waypoints && valores_.Numero() && !(valores_[0].texto == por_defecto))
        valores_.Anyade(new TValCampo(0, por_defecto, nullptr), 0);
    DString buscado = valor;
    buscado.Saca_Espacios_AntesDespues();
    buscado = Nombre_Icono(buscado);
    for (int i = 0; i < valores_.Numero(); i++) {
        valores_[i].valor = i;
        if (ultima_ < 0 && Nombre_Icono(valores_[i].texto).Strcmpi(buscado) == 0) Combo_SetSelection(i);
    }
}

void TPropertyEditorZKV::Rellena_Combo_Relleno(int estilo, bool con_ninguno) {
    if (con_ninguno) Combo_AddObject(PtrIdiomaDef->Mapas[164], -1);  // "Not set"
    VectorS<DString> nombres;
    RetornaStringTexturas(nombres);
    for (int i = 0; i < nombres.Numero(); i++) Combo_AddObject(nombres[i], i);
    for (int i = 0; i < valores_.Numero(); i++)
        if (valores_[i].AsInteger() == estilo) Combo_SetSelection(i);
}

void TPropertyEditorZKV::Rellena_Combo_Tipo_Lineas(const TValCampo& val, bool con_patrones,
                                                   bool con_textura) {
    CacheBMP->Get_Lista_PenStyles(valores_, con_patrones);
    if (con_textura) {
        entrada_textura_ = PtrIdiomaDef->Menu[876];  // "Choose a texture..."
        Combo_AddObject(entrada_textura_, -1);
    }
    Rellena_Combo_Valores(val);
}

// ---- The list box

void TPropertyEditorZKV::Crea_Combo(TRectIG r, bool dibujada) {
    delete combo_.get();
    auto* combo = new TComboBox;
    combo_ = combo;
    combo->Style = dibujada                             ? csOwnerDrawFixed
                   : campo_ == CAMPO_TrackStartingPlace ? csDropDown
                                                        : csDropDownList;
    combo->ItemHeight = r.Alto() - 4;
    combo->TControl::Visible = false;
    combo->Parent = padre_;
    r.Inflate(4, 4);
    combo->SetSize(r.left, r.top, r.Ancho(), r.Alto());
    combo->OnChange.AddEvent_RunTime(UEventFuncts(&TPropertyEditorZKV::ComboChange, this));
    combo->OnKeyDown.AddEvent_RunTime(UEventFuncts(&TPropertyEditorZKV::ComboBoxKeyDown, this));
    if (dibujada) combo->OnDraw.AddEvent_RunTime(UEventFuncts(&TPropertyEditorZKV::ComboDrawItem, this));
    combo->Items->BeginUpdate();
    for (const TValCampo& v : valores_)  // the open list finds them by their first letters
        combo->Items->Add(magnitud_ == MAG_Icono ? Nombre_Icono(v.texto) : v.texto);
    combo->Items->EndUpdate();
    combo->ItemIndex = ultima_;
    constexpr int kMargins = 50, kWidestList = 600;  // with the scroll bar
    int widest = 0;
    for (const wxString& text : combo->GetStrings()) widest = std::max(widest, combo->GetTextExtent(text).x);
    combo->SetPopupMinWidth(std::min(widest + kMargins, kWidestList));
    combo->SetPopupAnchor(wxRIGHT);
}

void TPropertyEditorZKV::Combo_Activate() {
    combo_->TControl::Visible = true;
    combo_->wxOwnerDrawnComboBox::SetFocus();
    PostExecuteF(UEventFuncts(&TPropertyEditorZKV::ShowComboPupup, this));
}

void TPropertyEditorZKV::ShowComboPupup(void*) {
    if (combo_ && combo_->IsShown()) combo_->DroppedDown = true;
}

void TPropertyEditorZKV::ComboDrawItem(TControl*, int i, const TRectIG& r, TOwnerDrawState estado) {
    if (!valores_.Existe(i) || !combo_ || !elemento_) return;
    const TValCampo& entrada = valores_[i];
    using Skin = TSkinVarnoGPS;
    constexpr int kSelected = 1;
    TColorIG fondo = SkinVarnoGPS[estado & kSelected ? Skin::MenuSelectedBackground : Skin::BackgroundWin];
    TColorIG tinta = SkinVarnoGPS[estado & kSelected ? Skin::MenuSelectedText : Skin::TextWin];
    IDCdir dc;
    dc.SetCanvas(combo_->Canvas);
    Rellena(dc, r, fondo);
    dc.SetFont(f_lista_);
    dc.SetTextColor(tinta);
    dc.SetBkColor(fondo);
    const auto escribe = [&](const DString& t, TRectIG sitio) {
        dc.SetBkMode(SinFondo);
        dc.DrawTextA(t, sitio, Middle);
    };

    if (magnitud_ == MAG_Tipo_Linea || magnitud_ == MAG_Tipo_Relleno) {
        TValCampo val(std::lround(entrada.valor), entrada.texto, entrada.dib);
        if (r.Alto() > 7) elemento_->PintaPropiedad(dc, r, fondo, tinta, campo_, &val, true);
    } else if (magnitud_ == MAG_Color) {
        TRectIG dentro = r;
        dentro.Inflate(-1, -1);
        if (!Es_Color(entrada.texto)) return escribe(entrada.texto, dentro);
        TColorIG color = uint32_t(entrada.texto.SubString(1).atoi64());
        color.DescodificaColorSistema();
        Rellena(dc, dentro, color);
        dc.SetTextColor(color.OppositeBW());
        if (const int raya = entrada.texto.strchr('|'); raya >= 0)
            escribe(entrada.texto.SubString(raya + 1), dentro);
    } else {
        TRectIG texto(r.left + 10, r.top + 2, r.right, r.bottom);
        // "No icon"
        const bool con_imagen = magnitud_ == MAG_Icono && !(entrada.texto == PtrIdiomaDef->Balizas[26]);
        const TDibIG* dib = !con_imagen   ? nullptr
                            : entrada.dib ? entrada.dib
                                          : CacheBMP->Carga_DIB_searching(entrada.texto, true);
        if (dib && dib->Height()) {
            const int ancho = dib->Width(), alto = std::abs(dib->Height());
            TRectIG destino(TPointIG(r.left + 1, r.top + 1), TSizeIG{ancho, alto});
            if (alto > r.Alto()) destino = {r.left, r.top, r.left + ancho * r.Alto() / alto, r.bottom};
            dc.StretchDIBits_Transparent(destino, {0, 0, ancho, alto}, *dib);
            texto.left = destino.right + 5;
        }
        escribe(con_imagen ? Nombre_Icono(entrada.texto) : entrada.texto, texto);
    }
}

// Up and down only choose; what is chosen counts when the edit ends.
void TPropertyEditorZKV::ComboBoxKeyDown(TvclObject*, unsigned short& tecla, TShiftState) {
    const int i = combo_->ItemIndex;
    if (tecla == TeclaEnter) {
        tecla = 0;
        LeeCombo();
        ControlExit();
    } else if (tecla == TeclaArriba || tecla == TeclaAbajo) {
        const int otra = i + (tecla == TeclaArriba ? -1 : 1);
        if (valores_.Existe(otra)) combo_->ItemIndex = otra;
        tecla = 0;
    } else if (tecla < 128 && isalnum(tecla) && campo_ != CAMPO_TrackStartingPlace) {
        const char letra = Mayuscula(tecla);
        if (Busca_Letra(letra, i + 1) || Busca_Letra(letra, 1)) tecla = 0;
    }
}

bool TPropertyEditorZKV::Busca_Letra(char letra, int desde) {
    for (int i = desde; i < valores_.Numero(); i++)
        if (Mayuscula(Nombre_Icono(valores_[i].texto)[0]) == letra) {
            combo_->ItemIndex = i;
            return true;
        }
    return false;
}

// ---- Writing what was chosen

void TPropertyEditorZKV::LeeCombo() {
    if (combo_ && campo_ == CAMPO_TrackStartingPlace) return Lee_Edit_Combo();
    const int i = combo_ ? int(combo_->ItemIndex) : -1;
    if (!valores_.Existe(i) || i == ultima_) return;
    if (magnitud_ == MAG_Color) {
        ultima_ = i;
        return Escribe_Color(DString(valores_[i].texto));
    }
    TValCampo val = valores_[i];
    if (val.texto == entrada_textura_) {
        TStringNomFitx nombre;
        if (!Get_Nombre_Archivo(TA_Imagenes, nombre, GNA_Abrir, entrada_textura_)) {
            combo_->ItemIndex = ultima_;
            return;
        }
        val.texto = nombre;
        val.valor = dato_textura;
        combo_->Hide();
    }
    if (Es_Icono_Wpt(campo_) && val.texto[0] == '-') return;  // the line between the icons
    ultima_ = i;
    val.unidad = Unidades.Unidad_Internacional(magnitud_);
    const DString elegido = val.texto;
    Modifica_Campo_Global2(val, true);
    if (Es_Icono_Wpt(campo_) && elegido.strlen() && !(elegido == PtrIdiomaDef->Balizas[26]))  // "No icon"
        Config->Files.Recent_Symbols.Nuevo_Archivo(elegido);
}

void TPropertyEditorZKV::Escribe_Color(const DString& entrada) {
    TValCampo val(0, entrada, nullptr);
    if (Es_Color(entrada)) {
        const uint32_t color = uint32_t(entrada.SubString(1).atoi64());
        val.texto = DString() << int(color);
        val.valor = int(color) == -1 ? 0 : color;
    } else if (entrada == PtrIdiomaDef->DudazUZI[119]) {  // "Other colour..."
        if (combo_) combo_->Hide();
        return Muestra_Dlg_Color();
    } else if (entrada == PtrIdiomaDef->DudazUZI[163]) {  // "None"
        val.valor = -1;
    }
    Modifica_Campo_Global2(val, true);
}

void TPropertyEditorZKV::Muestra_Dlg_Color() {
    if (!elemento_) return;
    TValCampo val;
    elemento_->Retorna_Val_Campo_Global1(campo_, val, false, true);
    if (!dlg_color_) dlg_color_ = std::make_unique<TColorDialog>();
    TColoresIG::ExportaCustomColors_Dialog(dlg_color_->Data);
    dlg_color_->Color = uint32_t(val.texto.atoi64());
    if (!dlg_color_->Execute()) return;
    TColoresIG::ImportaCustomColors_Dialog(dlg_color_->Data);
    const uint32_t color = dlg_color_->Color.color == uint32_t(-1) ? 0 : dlg_color_->Color.color;
    val = TValCampo(color, DString() << color, nullptr);
    Modifica_Campo_Global2(val, true);
    DString propios;
    TColoresIG::Guarda_Prederminados(propios);
    Config->Colores.Basic__Colors = propios;
}
