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

static constexpr int kPageIcon = 35;
static constexpr int kShowFileCommand = CMD_ShowInFileBrowser;

TConfigManager::TConfigManager(TElementoGPS* padre, TVisor_VarnoGPS_Comun* visor)
    : TElementoGPS(OBJ_Options, padre), view_(visor) {
    nombre = "Config";
    bits.visible = bits.expandido = true;
}

TConfigManager::~TConfigManager() { TConfigManager::Vacia(); }

void TConfigManager::Vacia() {
    for (TConfigManager& p : pages_) p.padre = nullptr;
    pages_.Vacia();
    rows_.Vacia();
    order_.clear();
}

// ---- Reading

static DString Translated(const DString& texto) {
    DString t = texto;
    TIdiomaDef::Sustituye_Id_Idioma(t);
    return t;
}

bool TConfigManager::Lee_XML(const TItemXML& item) {
    name_ = item["name"];
    if (const DString t = Translated(name_); t.strlen()) nombre = t;
    for (int i = 0; i < item.Numero(); i++) {
        const TItemXML& hijo = item[i];
        if (hijo.IsAttribute || !VerificaPlataform(hijo)) continue;
        if (hijo.Nombre == "Property")
            ReadRow(hijo);
        else if (hijo.Nombre == "TConfigManager")
            Lee_Pagina(hijo);
    }
    return true;
}

void TConfigManager::ReadRow(const TItemXML& item) {
    const auto numero = [&](const char* attribute) { return atoi(item[attribute]); };
    TCampoConfigBase* fila;
    if (const int special = numero("extype")) {
        const int campo = numero("campo");
        fila = new TCampoConfigRaro(special, numero("aux"), item["name"],
                                    campo ? TEnumCampo(campo) : kNoField, view_);
    } else {
        DString command = item["command"];
        if (*item["param"]) command << "," << item["param"];
        auto* adv = new TCampoConfigAdv(item["name"], numero("type"), item["c1"], item["c2"], item["c3"],
                                        TEnumTipoMagnitudes(numero("mag")), command, view_,
                                        *item["show"] ? numero("show") : 1);
        fila = adv;
        if (*item["min"]) adv->least = Datof(item["min"]);
        if (*item["max"]) adv->most = Datof(item["max"]);
        for (int i = 0; i < item.Numero(); i++) {
            const TItemXML& v = item[i];
            if (!(v.Nombre == "Value") || v.IsAttribute) continue;
            const int unidad = atoi(v["unit"]);
            if (!unidad || unidad == Unidades.Unidad_Por_Defecto(adv->GetMagnitude())) adv->Anyade_Value(v);
        }
    }
    rows_.Anyade(fila);
    order_.push_back({fila, nullptr});
    fila->visible = item["visible"];
    fila->proto = numero("proto") != 0;
    fila->nivel = int8_t(numero("adv"));
    fila->auxparam = item["auxparam"];
}

void TConfigManager::Lee_Pagina(const TItemXML& item) {
    auto* page = new TConfigManager(this, view_);
    pages_.Anyade(page);
    order_.push_back({nullptr, page});
    page->Lee_XML(item);
    page->CreaCampoId();
    if (*item["upok"]) page->mayGoUp_ = atoi(item["upok"]) != 0;
    page->id_ = item["id"];
    if (*item["icon"]) page->icon_ = atoi(item["icon"]);
    page->condition_ = item["visible"];
    page->bits.visible = !(page->condition_ == "0");
}

void TConfigManager::CreaCampoId() {
    // With the name as it was written, the registry can translate it again.
    const DString clave = DString("CnfR::") << nombre;
    field_ = RegistraCampo(clave, name_.strlen() ? name_ : DString(nombre), MAG_GroupField, -1, -1, 1);
}

void TConfigManager::ReTranslate() {
    if (const DString t = Translated(name_); t.strlen()) nombre = t;
    for (TConfigManager& p : pages_) p.ReTranslate();
}

// ---- Looking for pages and rows

TConfigManager* TConfigManager::RetornaPaginaId(const DString& id) {
    for (TConfigManager& p : pages_) {
        if (p.id_ == id) {
            p.mayGoUp_ = false;
            p.padre = nullptr;
            return &p;
        }
        if (TConfigManager* dentro = p.RetornaPaginaId(id)) return dentro;
    }
    return nullptr;
}

TCampoConfigBase* TConfigManager::BuscaProperty(TEnumCampo campo) const {
    for (const TCampoConfigBase& f : rows_)
        if (f.campo == campo) return const_cast<TCampoConfigBase*>(&f);
    for (const TConfigManager& p : pages_)
        if (TCampoConfigBase* f = p.BuscaProperty(campo)) return f;
    return nullptr;
}

void TConfigManager::SetSearchFilter(const DString& filtro) {
    const bool whole = cSearchStr(nombre, filtro) || cSearchStr(name_, filtro);
    const DString rest = whole ? DString() : filtro;
    bool has = whole;
    for (TCampoConfigBase& f : rows_) has |= f.SetSearchFilter(rest);
    for (TConfigManager& p : pages_) {
        p.SetSearchFilter(rest);
        has |= p.bits.visible;
    }
    bits.visible = has && !(condition_ == "0");
}

void TConfigManager::SetByDefault() {
    for (TConfigManager& p : pages_) p.SetByDefault();
    for (TCampoConfigBase& f : rows_) f.SetByDefault();
}

// ---- Conditions

bool TConfigManager::EvaluaVisibleEx(const DString& condition, int pos) {
    VectorS<DString> alternatives, terms;
    condition.Separa_En_Palabras("|", alternatives);
    for (const DString& a : alternatives) {
        terms.Vacia();
        a.Separa_En_Palabras("&", terms);
        bool all = true;
        for (const DString& t : terms) all = all && EvaluaVisible(t, pos);
        if (all) return true;
    }
    return false;
}

bool TConfigManager::EvaluaVisible(const DString& term, int pos) {
    const char who = term[0];
    if (who == '0') return false;
    const bool numero = who == 'i' || who == 'I';
    if (!numero && who != 's' && who != 'S') return true;
    int digits = 1;
    while (Disdigit(term[digits])) digits++;
    const int n = term.SubString(1, digits).atoi();
    const int which = who == 'i' || who == 's' ? n - 1 : pos - n;
    if (!rows_.Existe(which)) return true;

    TValCampo val;
    rows_[which].Retorna_Val_Campo_Global0(val, false);
    const DString rest = term.SubString(digits);
    if (!rest.strlen()) return numero ? val.valor != 0 : val.texto.strlen() > 0;
    const bool equal = rest.strncmp("==") == 0;
    if (!equal && rest.strncmp("!=") != 0) return true;
    const DString operand = rest.SubString(2);
    return equal == (numero ? TruncInt(val.valor) == operand.atoi() : val.texto == operand);
}

// ---- As an element

void TConfigManager::Nom__Elemento(DString& texto) { texto = nombre; }
bool TConfigManager::PropsGotoParentOk() { return mayGoUp_ && padre; }

int TConfigManager::ObtenHijos_Adv(VectorP<TElementoGPS>& hijos, TObtenHijosParams*) {
    int n = 0;
    for (TConfigManager& p : pages_)
        if (p.bits.visible) hijos.Anyade(&p), n++;
    return n;
}

TDibIG* TConfigManager::GetIcon(int& indice, TStringNomFitx& fichero) {
    indice = icon_ >= 0 ? icon_ : kPageIcon;
    fichero = "";
    return nullptr;
}

bool TConfigManager::Busca_Elemento_GPS(const TElementoGPS& e) const {
    if (&e == this) return true;
    for (const TConfigManager& p : pages_)
        if (p.Busca_Elemento_GPS(e)) return true;
    return false;
}

int TConfigManager::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    if (!EsModoProto()) return false;
    for (const int command : {CMD_Properties, CMD_EditOptionsXml, CMD_EditSettingsFile})
        menu.Anyade_Comanda(command);
    return true;
}

// ---- Fields

void TConfigManager::Obten_Campos_Props(TCampos& campos) {
    TCampoConfigBase* anterior = nullptr;
    int pos = 0;
    for (const auto& [fila, page] : order_) {
        if (page) {
            const DString& c = page->condition_;
            if (page->bits.visible && (!c.strlen() || EvaluaVisibleEx(c, -1))) campos.Anyade(page->field_);
            continue;
        }
        const bool isSeen = fila->EsVisible(anterior) &&
                            (!fila->visible.strlen() || EvaluaVisibleEx(fila->visible, pos)) &&
                            (!fila->proto || EsModoProto()) && Config->General.Advanced_Level >= fila->nivel;
        if (isSeen) campos.Anyade(fila->campo)->mostrar = GetShowCampoReg(fila->campo);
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
    for (TConfigManager& p : pages_)
        if (p.field_ == campo) return &p;
    return nullptr;
}

bool TConfigManager::Modifica_Campo_Global2(TEnumCampo campo, TValCampo& val, DString& error) {
    TCampoConfigBase* fila = BuscaProperty(campo);
    if (!fila) return false;
    if (view_ && fila->auxparam.strstr("restartGPS") >= 0) view_->EndProperties_restartGPS();
    if (view_ && fila->auxparam.strstr("restartSW") >= 0) view_->AvisarReinicioRequerido();
    return fila->Modifica_Campo_Global(val, error);
}

bool TConfigManager::Campo_Global_Editable(TEnumCampo campo) const {
    const TCampoConfigBase* fila = BuscaProperty(campo);
    return !fila || fila->Campo_Global_Editable();
}

bool TConfigManager::Get_Lista_Campo(IDCcoord* idc, TEnumCampo campo, VectorP<TValCampo>& values) {
    TCampoConfigBase* fila = BuscaProperty(campo);
    return fila && (fila->Get_Lista_Campo(values) || TElementoGPS::Get_Lista_Campo(idc, campo, values));
}

bool TConfigManager::Get_DataField_List(TEnumCampo campo, TstringConfig*& setting,
                                        TstringConfigRtng*& profile) {
    auto* special = dynamic_cast<TCampoConfigRaro*>(BuscaProperty(campo));
    return special && special->Get_DataField_List(campo, setting, profile);
}

TEnumTipoMagnitudes TConfigManager::Magnitud_Campo(TEnumCampo campo) const {
    const TCampoConfigBase* fila = BuscaProperty(campo);
    return fila ? fila->Magnitud_Campo() : ::Magnitud_Campo(campo);
}

int TConfigManager::GetComandaCampo(TEnumCampo campo, DString& parameter) {
    const TCampoConfigBase* fila = BuscaProperty(campo);
    return fila ? fila->GetComandaCampo(parameter) : -1;
}

bool TConfigManager::PintaPropiedad(IDC& idc, const TRectIG& r, TColorIG& background, TColorIG& ink,
                                    TEnumCampo campo, TValCampo* val, bool withText) {
    TCampoConfigBase* fila = BuscaProperty(campo);
    return (fila && fila->PintaPropiedad(idc, r, background, ink)) ||
           TElementoGPS::PintaPropiedad(idc, r, background, ink, campo, val, withText);
}

bool TConfigManager::PropiedadDeleteable(TEnumCampo campo) {
    const TCampoConfigBase* fila = BuscaProperty(campo);
    return fila && fila->EsDeletable();
}

// ---- The root

TConfigManagerMain::TConfigManagerMain(TVisor_VarnoGPS_Comun* visor) : TConfigManager(nullptr, visor) {
    mayGoUp_ = false;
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
    menu.Anyade_Comanda(kShowFileCommand);
    menu.Anyade_Comanda(kShowFileCommand, false, "Explore GPS.INI", Config->File());
    menu.Anyade_Comanda(CMD_SearchOptionsTag);
    return true;
}
