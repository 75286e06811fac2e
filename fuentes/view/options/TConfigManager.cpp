#include "view/options/TConfigManager.h"

#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "elements/fields/TCampos.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/math/Rounding.h"
#include "settings/PlatformFilter.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPS_Comun.h"
#include "view/options/TCampoConfigAdv.h"
#include "view/options/TCampoConfigRaro.h"

static constexpr int icono_pagina = 35;
static constexpr int comanda_buscar_archivo = CMD_ShowInFileBrowser;

TConfigManager::TConfigManager(TElementoGPS* padre, TVisor_VarnoGPS_Comun* visor)
    : TElementoGPS(OBJ_Opciones, padre), visor_(visor) {
    nombre = "Config";
    bits.visible = bits.expandido = true;
}

TConfigManager::~TConfigManager() { TConfigManager::Vacia(); }

void TConfigManager::Vacia() {
    for (TConfigManager& p : paginas_) p.padre = nullptr;
    paginas_.Vacia();
    filas_.Vacia();
    orden_.clear();
}

// ---- Reading

static DString Traducido(const DString& texto) {
    DString t = texto;
    TIdiomaDef::Sustituye_Id_Idioma(t);
    return t;
}

bool TConfigManager::Lee_XML(const TItemXML& item) {
    nombre_ = item["name"];
    if (const DString t = Traducido(nombre_); t.strlen()) nombre = t;
    for (int i = 0; i < item.Numero(); i++) {
        const TItemXML& hijo = item[i];
        if (hijo.EsAtributo || !VerificaPlataform(hijo)) continue;
        if (hijo.Nombre == "Property")
            Lee_Fila(hijo);
        else if (hijo.Nombre == "TConfigManager")
            Lee_Pagina(hijo);
    }
    return true;
}

void TConfigManager::Lee_Fila(const TItemXML& item) {
    const auto numero = [&](const char* atributo) { return atoi(item[atributo]); };
    TCampoConfigBase* fila;
    if (const int raro = numero("extype")) {
        const int campo = numero("campo");
        fila = new TCampoConfigRaro(raro, numero("aux"), item["name"],
                                    campo ? TEnumCampo(campo) : CAMPO_Ninguno, visor_);
    } else {
        DString comanda = item["command"];
        if (*item["param"]) comanda << "," << item["param"];
        auto* adv = new TCampoConfigAdv(item["name"], numero("type"), item["c1"], item["c2"], item["c3"],
                                        TEnumTipoMagnitudes(numero("mag")), comanda, visor_,
                                        *item["show"] ? numero("show") : 1);
        fila = adv;
        if (*item["min"]) adv->least = Datof(item["min"]);
        if (*item["max"]) adv->most = Datof(item["max"]);
        for (int i = 0; i < item.Numero(); i++) {
            const TItemXML& v = item[i];
            if (!(v.Nombre == "Value") || v.EsAtributo) continue;
            const int unidad = atoi(v["unit"]);
            if (!unidad || unidad == Unidades.Unidad_Por_Defecto(adv->Magnitud())) adv->Anyade_Value(v);
        }
    }
    filas_.Anyade(fila);
    orden_.push_back({fila, nullptr});
    fila->visible = item["visible"];
    fila->proto = numero("proto") != 0;
    fila->nivel = int8_t(numero("adv"));
    fila->auxparam = item["auxparam"];
}

void TConfigManager::Lee_Pagina(const TItemXML& item) {
    auto* pagina = new TConfigManager(this, visor_);
    paginas_.Anyade(pagina);
    orden_.push_back({nullptr, pagina});
    pagina->Lee_XML(item);
    pagina->CreaCampoId();
    if (*item["upok"]) pagina->subir_ = atoi(item["upok"]) != 0;
    pagina->id_ = item["id"];
    if (*item["icon"]) pagina->icon_ = atoi(item["icon"]);
    pagina->condicion_ = item["visible"];
    pagina->bits.visible = !(pagina->condicion_ == "0");
}

void TConfigManager::CreaCampoId() {
    // With the name as it was written, the registry can translate it again.
    const DString clave = DString("CnfR::") << nombre;
    campo_ = RegistraCampo(clave, nombre_.strlen() ? nombre_ : DString(nombre), MAG_Campo_Grupo, -1, -1, 1);
}

void TConfigManager::ReTranslate() {
    if (const DString t = Traducido(nombre_); t.strlen()) nombre = t;
    for (TConfigManager& p : paginas_) p.ReTranslate();
}

// ---- Looking for pages and rows

TConfigManager* TConfigManager::RetornaPaginaId(const DString& id) {
    for (TConfigManager& p : paginas_) {
        if (p.id_ == id) {
            p.subir_ = false;
            p.padre = nullptr;
            return &p;
        }
        if (TConfigManager* dentro = p.RetornaPaginaId(id)) return dentro;
    }
    return nullptr;
}

TCampoConfigBase* TConfigManager::BuscaProperty(TEnumCampo campo) const {
    for (const TCampoConfigBase& f : filas_)
        if (f.campo == campo) return const_cast<TCampoConfigBase*>(&f);
    for (const TConfigManager& p : paginas_)
        if (TCampoConfigBase* f = p.BuscaProperty(campo)) return f;
    return nullptr;
}

void TConfigManager::SetSearchFilter(const DString& filtro) {
    const bool entera = cSearchStr(nombre, filtro) || cSearchStr(nombre_, filtro);
    const DString resto = entera ? DString() : filtro;
    bool hay = entera;
    for (TCampoConfigBase& f : filas_) hay |= f.SetSearchFilter(resto);
    for (TConfigManager& p : paginas_) {
        p.SetSearchFilter(resto);
        hay |= p.bits.visible;
    }
    bits.visible = hay && !(condicion_ == "0");
}

void TConfigManager::SetByDefault() {
    for (TConfigManager& p : paginas_) p.SetByDefault();
    for (TCampoConfigBase& f : filas_) f.SetByDefault();
}

// ---- Conditions

bool TConfigManager::EvaluaVisibleEx(const DString& condicion, int pos) {
    VectorS<DString> alternativas, terminos;
    condicion.Separa_En_Palabras("|", alternativas);
    for (const DString& a : alternativas) {
        terminos.Vacia();
        a.Separa_En_Palabras("&", terminos);
        bool todos = true;
        for (const DString& t : terminos) todos = todos && EvaluaVisible(t, pos);
        if (todos) return true;
    }
    return false;
}

bool TConfigManager::EvaluaVisible(const DString& termino, int pos) {
    const char quien = termino[0];
    if (quien == '0') return false;
    const bool numero = quien == 'i' || quien == 'I';
    if (!numero && quien != 's' && quien != 'S') return true;
    int cifras = 1;
    while (Disdigit(termino[cifras])) cifras++;
    const int n = termino.SubString(1, cifras).atoi();
    const int cual = quien == 'i' || quien == 's' ? n - 1 : pos - n;
    if (!filas_.Existe(cual)) return true;

    TValCampo val;
    filas_[cual].Retorna_Val_Campo_Global0(val, false);
    const DString resto = termino.SubString(cifras);
    if (!resto.strlen()) return numero ? val.valor != 0 : val.texto.strlen() > 0;
    const bool igual = resto.strncmp("==") == 0;
    if (!igual && resto.strncmp("!=") != 0) return true;
    const DString operando = resto.SubString(2);
    return igual == (numero ? TruncInt(val.valor) == operando.atoi() : val.texto == operando);
}

// ---- As an element

void TConfigManager::Nom__Elemento(DString& texto) { texto = nombre; }
bool TConfigManager::PropsGotoParentOk() { return subir_ && padre; }

int TConfigManager::ObtenHijos_Adv(VectorP<TElementoGPS>& hijos, TObtenHijosParams*) {
    int n = 0;
    for (TConfigManager& p : paginas_)
        if (p.bits.visible) hijos.Anyade(&p), n++;
    return n;
}

TDibIG* TConfigManager::GetIcon(int& indice, TStringNomFitx& fichero) {
    indice = icon_ >= 0 ? icon_ : icono_pagina;
    fichero = "";
    return nullptr;
}

bool TConfigManager::Busca_Elemento_GPS(const TElementoGPS& e) const {
    if (&e == this) return true;
    for (const TConfigManager& p : paginas_)
        if (p.Busca_Elemento_GPS(e)) return true;
    return false;
}

int TConfigManager::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    if (!EsModoProto()) return false;
    for (const int comanda : {CMD_Properties, CMD_EditOptionsXml, CMD_EditSettingsFile})
        menu.Anyade_Comanda(comanda);
    return true;
}

// ---- Fields

void TConfigManager::Obten_Campos_Props(TCampos& campos) {
    TCampoConfigBase* anterior = nullptr;
    int pos = 0;
    for (const auto& [fila, pagina] : orden_) {
        if (pagina) {
            const DString& c = pagina->condicion_;
            if (pagina->bits.visible && (!c.strlen() || EvaluaVisibleEx(c, -1)))
                campos.Anyade(pagina->campo_);
            continue;
        }
        const bool se_ve = fila->EsVisible(anterior) &&
                           (!fila->visible.strlen() || EvaluaVisibleEx(fila->visible, pos)) &&
                           (!fila->proto || EsModoProto()) && Config->General.Advanced_Level >= fila->nivel;
        if (se_ve) campos.Anyade(fila->campo)->mostrar = GetShowCampoReg(fila->campo);
        anterior = fila;
        pos++;
    }
}

bool TConfigManager::Retorna_Val_Campo_Global2(TEnumCampo campo, TValCampo& val, TParamsRetValCampo& p) {
    TCampoConfigBase* fila = BuscaProperty(campo);
    if (!fila || !fila->Retorna_Val_Campo_Global0(val, p.con_unidad)) return false;
    if (!val.texto.strlen()) Prepara_String_Campo(campo, val, p);
    return true;
}

TElementoGPS* TConfigManager::Retorna_Val_Campo_Elemento(TEnumCampo campo) {
    for (TConfigManager& p : paginas_)
        if (p.campo_ == campo) return &p;
    return nullptr;
}

bool TConfigManager::Modifica_Campo_Global2(TEnumCampo campo, TValCampo& val, DString& error) {
    TCampoConfigBase* fila = BuscaProperty(campo);
    if (!fila) return false;
    if (visor_ && fila->auxparam.strstr("restartGPS") >= 0) visor_->EndProperties_restartGPS();
    if (visor_ && fila->auxparam.strstr("restartSW") >= 0) visor_->AvisarReinicioRequerido();
    return fila->Modifica_Campo_Global(val, error);
}

bool TConfigManager::Campo_Global_Editable(TEnumCampo campo) const {
    const TCampoConfigBase* fila = BuscaProperty(campo);
    return !fila || fila->Campo_Global_Editable();
}

bool TConfigManager::Get_Lista_Campo(IDCcoord* idc, TEnumCampo campo, VectorP<TValCampo>& valores) {
    TCampoConfigBase* fila = BuscaProperty(campo);
    return fila && (fila->Get_Lista_Campo(valores) || TElementoGPS::Get_Lista_Campo(idc, campo, valores));
}

bool TConfigManager::Get_DataField_List(TEnumCampo campo, TstringConfig*& ajuste,
                                        TstringConfigRtng*& perfil) {
    auto* raro = dynamic_cast<TCampoConfigRaro*>(BuscaProperty(campo));
    return raro && raro->Get_DataField_List(campo, ajuste, perfil);
}

TEnumTipoMagnitudes TConfigManager::Magnitud_Campo(TEnumCampo campo) const {
    const TCampoConfigBase* fila = BuscaProperty(campo);
    return fila ? fila->Magnitud_Campo() : ::Magnitud_Campo(campo);
}

int TConfigManager::GetComandaCampo(TEnumCampo campo, DString& parametro) {
    const TCampoConfigBase* fila = BuscaProperty(campo);
    return fila ? fila->GetComandaCampo(parametro) : -1;
}

bool TConfigManager::PintaPropiedad(IDC& idc, const TRectIG& r, TColorIG& fondo, TColorIG& tinta,
                                    TEnumCampo campo, TValCampo* val, bool con_texto) {
    TCampoConfigBase* fila = BuscaProperty(campo);
    return (fila && fila->PintaPropiedad(idc, r, fondo, tinta)) ||
           TElementoGPS::PintaPropiedad(idc, r, fondo, tinta, campo, val, con_texto);
}

bool TConfigManager::PropiedadDeleteable(TEnumCampo campo) {
    const TCampoConfigBase* fila = BuscaProperty(campo);
    return fila && fila->EsDeletable();
}

// ---- The root

TConfigManagerMain::TConfigManagerMain(TVisor_VarnoGPS_Comun* visor) : TConfigManager(nullptr, visor) {
    subir_ = false;
}

void TConfigManagerMain::GetXMLOptionsPath(TStringNomFitx& nombre) {
    nombre = "options.vxml";
    nombre.Set_Path_Exe();
}

bool TConfigManagerMain::Load_XML(DString& error) {
    GetXMLOptionsPath(nombre);
    TItemXML raiz("TConfigManager");
    return TGestorXML().Lee(nombre, raiz, error) && Lee_XML(raiz);
}

void TConfigManagerMain::Load_Idiomas() {
    TItemXML raiz("TConfigManager");
    DString error;
    TGestorXML().Lee_Str(
        "<TConfigManager><Property name=\"{G3}\" type=\"4\" extype=\"31\"/></TConfigManager>", raiz, error);
    Lee_XML(raiz);
    nombre = PtrIdiomaDef->ProgramName();
}

void TConfigManagerMain::Nom__Elemento(DString& texto) { texto = PtrIdiomaDef->ProgramName(); }

int TConfigManagerMain::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int indice) {
    if (!TConfigManager::SetMenuPopup(menu, flags, indice)) return false;
    menu.Anyade_Comanda(comanda_buscar_archivo);
    menu.Anyade_Comanda(comanda_buscar_archivo, false, "Explore GPS.INI", Config->Fichero());
    menu.Anyade_Comanda(CMD_SearchOptionsTag);
    return true;
}
