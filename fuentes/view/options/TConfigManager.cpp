/*
 * Builds the tree of options pages from XML and answers the property panel's questions about their
 * settings. Lee_XML reads a page: each setting goes to rows_, each sub-page to pages_, and order_
 * notes the sequence in which both were written. Obten_Campos_Props walks order_ to choose what
 * the panel lists, testing the conditions against the current values. Calls about one field look
 * up its row with BuscaProperty, here or in the pages below, and pass the question on to it. The
 * root at the end of the file loads the definitions, from the options file or from a short text
 * for the language alone.
 */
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

TConfigManager::TConfigManager(TElementoGPS* parent, TVisor_VarnoGPS_Comun* view)
    : TElementoGPS(OBJ_Options, parent), view_(view) {
    nombre = "Config";
    bits.visible = bits.expandido = true;
}

// In a destructor a virtual call reaches no override of a derived class; the qualified name makes
// that plain.
TConfigManager::~TConfigManager() { TConfigManager::Vacia(); }

// order_ holds bare pointers into the other two lists, so it has to be emptied together with them.
// The pages are cut off from this parent before they are taken out.
void TConfigManager::Vacia() {
    for (TConfigManager& p : pages_) p.padre = nullptr;
    pages_.Vacia();
    rows_.Vacia();
    order_.clear();
}

// ---- Reading

static DString Translated(const DString& text) {
    DString t = text;
    TIdiomaDef::Sustituye_Id_Idioma(t);
    return t;
}

// Adds to what the page already holds, so reading a second time without Vacia would double its
// rows.
bool TConfigManager::Lee_XML(const TItemXML& item) {
    name_ = item["name"];
    // A name that translates to nothing leaves nombre as it was.
    if (const DString t = Translated(name_); t.strlen()) nombre = t;
    for (int i = 0; i < item.Numero(); i++) {
        const TItemXML& child = item[i];
        // What is skipped here gets no place in rows_, so the row numbers in conditions count the
        // remaining rows.
        if (child.IsAttribute || !VerificaPlataform(child)) continue;
        if (child.Nombre == "Property")
            ReadRow(child);
        else if (child.Nombre == "TConfigManager")
            Lee_Pagina(child);
    }
    return true;
}

// A nonzero "extype" makes a special row, for which "campo" 0 means that it registers a field of
// its own. Other rows are plain settings with a type, a magnitude, limits and perhaps a list of
// values.
void TConfigManager::ReadRow(const TItemXML& item) {
    const auto number = [&](const char* attribute) { return atoi(item[attribute]); };
    TCampoConfigBase* row;
    if (const int special = number("extype")) {
        const int field = number("campo");
        row = new TCampoConfigRaro(special, number("aux"), item["name"], field ? TEnumCampo(field) : kNoField,
                                   view_);
    } else {
        // Command and parameter travel as one text: "12" with the parameter "quiet" becomes
        // "12,quiet".
        DString command = item["command"];
        if (*item["param"]) command << "," << item["param"];
        auto* adv = new TCampoConfigAdv(item["name"], number("type"), item["c1"], item["c2"], item["c3"],
                                        TEnumTipoMagnitudes(number("mag")), command, view_,
                                        *item["show"] ? number("show") : 1);
        row = adv;
        // The limits are set just when they are written; reading a missing one as 0 would impose a
        // limit of 0.
        if (*item["min"]) adv->least = Datof(item["min"]);
        if (*item["max"]) adv->most = Datof(item["max"]);
        for (int i = 0; i < item.Numero(); i++) {
            const TItemXML& v = item[i];
            if (!(v.Nombre == "Value") || v.IsAttribute) continue;
            // Values may be listed for several units. One without a unit fits them all; the others
            // are kept if theirs is the magnitude's default unit at the time of reading.
            const int unit = atoi(v["unit"]);
            if (!unit || unit == Unidades.Unidad_Por_Defecto(adv->GetMagnitude())) adv->Anyade_Value(v);
        }
    }
    // The place in rows_ is what conditions count, while the place in order_ is where the panel
    // shows the row among the sub-pages.
    rows_.Anyade(row);
    order_.push_back({row, nullptr});
    row->visible = item["visible"];
    row->proto = number("proto") != 0;
    row->nivel = int8_t(number("adv"));
    row->auxparam = item["auxparam"];
}

void TConfigManager::Lee_Pagina(const TItemXML& item) {
    auto* page = new TConfigManager(this, view_);
    pages_.Anyade(page);
    order_.push_back({nullptr, page});
    page->Lee_XML(item);
    // Needs nombre and name_, which Lee_XML has just set: the key of the field is made from them.
    page->CreaCampoId();
    if (*item["upok"]) page->mayGoUp_ = atoi(item["upok"]) != 0;
    page->id_ = item["id"];
    if (*item["icon"]) page->icon_ = atoi(item["icon"]);
    page->condition_ = item["visible"];
    // "0" hides the page from the tree as well. Other conditions are tested in Obten_Campos_Props,
    // so they affect the list of the page above but not ObtenHijos_Adv.
    page->bits.visible = !(page->condition_ == "0");
}

void TConfigManager::CreaCampoId() {
    // With the name as it was written, the registry can translate it again.
    const DString key = DString("CnfR::") << nombre;
    field_ = RegistraCampo(key, name_.strlen() ? name_ : DString(nombre), MAG_GroupField, -1, -1, 1);
}

// Starts from name_, since nombre no longer has the identifiers to translate. The field stays
// registered under the key made from the first translation.
void TConfigManager::ReTranslate() {
    if (const DString t = Translated(name_); t.strlen()) nombre = t;
    for (TConfigManager& p : pages_) p.ReTranslate();
}

// ---- Looking for pages and rows

TConfigManager* TConfigManager::RetornaPaginaId(const DString& id) {
    // Goes depth first and compares each page before those below it; this page's own id isn't
    // looked at.
    for (TConfigManager& p : pages_) {
        if (p.id_ == id) {
            // The page stays in its parent's pages_; just its way up is cut, and it remains so
            // after the call.
            p.mayGoUp_ = false;
            p.padre = nullptr;
            return &p;
        }
        if (TConfigManager* found = p.RetornaPaginaId(id)) return found;
    }
    return nullptr;
}

// Rows of this page come before those of the sub-pages, so if two rows share a field, the nearer
// one answers.
TCampoConfigBase* TConfigManager::BuscaProperty(TEnumCampo field) const {
    for (const TCampoConfigBase& f : rows_)
        if (f.campo == field) return const_cast<TCampoConfigBase*>(&f);
    for (const TConfigManager& p : pages_)
        if (TCampoConfigBase* f = p.BuscaProperty(field)) return f;
    return nullptr;
}

void TConfigManager::SetSearchFilter(const DString& filter) {
    // When the page's own name matches, the filter is dropped for everything below, so the whole
    // page is shown. Otherwise the page shows if some row or sub-page matches.
    const bool whole = cSearchStr(nombre, filter) || cSearchStr(name_, filter);
    const DString rest = whole ? DString() : filter;
    bool has = whole;
    // The |= is needed: with || the first match would keep the later rows from getting the new
    // filter.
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
    // "&" binds tighter than "|", and there are no brackets: "i1|i2&s3" holds if row 1 isn't zero,
    // or if row 2 isn't zero and row 3 has text. Callers test for an empty condition themselves.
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
    const bool isNumber = who == 'i' || who == 'I';
    if (!isNumber && who != 's' && who != 'S') return true;
    // For "i2==3" digits ends at 2, so n is 2 and which is 1, the second row counted from 0. For
    // "I1" in the row at pos 4, which is 3, the row before it.
    int digits = 1;
    while (Disdigit(term[digits])) digits++;
    const int n = term.SubString(1, digits).atoi();
    const int which = who == 'i' || who == 's' ? n - 1 : pos - n;
    // A page's condition comes with pos -1, so "I1" gives -2; a place that isn't in rows_ counts
    // as fulfilled.
    if (!rows_.Existe(which)) return true;

    TValCampo val;
    // Without the unit, so that a text compares with the bare operand.
    rows_[which].Retorna_Val_Campo_Global0(val, false);
    const DString rest = term.SubString(digits);
    if (!rest.strlen()) return isNumber ? val.valor != 0 : val.texto.strlen() > 0;
    const bool equal = rest.strncmp("==") == 0;
    if (!equal && rest.strncmp("!=") != 0) return true;
    const DString operand = rest.SubString(2);
    // equal turns the result round for "!=": with "i2!=3" and the value 3 the comparison is true,
    // equal is false, and the term fails. Fractions are cut off first, so 3.7 counts as 3.
    return equal == (isNumber ? TruncInt(val.valor) == operand.atoi() : val.texto == operand);
}

// ---- As an element

void TConfigManager::Nom__Elemento(DString& text) { text = nombre; }
bool TConfigManager::PropsGotoParentOk() { return mayGoUp_ && padre; }

int TConfigManager::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    int n = 0;
    for (TConfigManager& p : pages_)
        if (p.bits.visible) children.Anyade(&p), n++;
    return n;
}

TDibIG* TConfigManager::GetIcon(int& index, TStringNomFitx& file) {
    index = icon_ >= 0 ? icon_ : kPageIcon;
    file = "";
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

void TConfigManager::Obten_Campos_Props(TCampos& fields) {
    // previous is the row before in the definitions, whether it was shown or not; sub-pages change
    // neither it nor pos. So pos stays equal to the row's index in rows_, which "I" conditions
    // rely on.
    TCampoConfigBase* previous = nullptr;
    int pos = 0;
    for (const auto& [row, page] : order_) {
        if (page) {
            const DString& c = page->condition_;
            if (page->bits.visible && (!c.strlen() || EvaluaVisibleEx(c, -1))) fields.Anyade(page->field_);
            continue;
        }
        const bool isSeen = row->EsVisible(previous) &&
                            (!row->visible.strlen() || EvaluaVisibleEx(row->visible, pos)) &&
                            (!row->proto || EsModoProto()) && Config->General.Advanced_Level >= row->nivel;
        if (isSeen) fields.Anyade(row->campo)->mostrar = GetShowCampoReg(row->campo);
        previous = row;
        pos++;
    }
}

bool TConfigManager::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p) {
    TCampoConfigBase* row = BuscaProperty(field);
    if (!row || !row->Retorna_Val_Campo_Global0(val, p.con_unidad)) return false;
    // A row may give just a number; its text is then made as for any other field.
    if (!val.texto.strlen()) Prepara_String_Campo(field, val, p);
    return true;
}

TElementoGPS* TConfigManager::Retorna_Val_Campo_Elemento(TEnumCampo field) {
    // Looks at the direct sub-pages, since those are the ones that Obten_Campos_Props lists here
    // by their field_.
    for (TConfigManager& p : pages_)
        if (p.field_ == field) return &p;
    return nullptr;
}

bool TConfigManager::Modifica_Campo_Global2(TEnumCampo field, TValCampo& val, DString& error) {
    TCampoConfigBase* row = BuscaProperty(field);
    if (!row) return false;
    // strstr gives a position, so 0 is a hit as well and a negative number means absent. auxparam
    // may contain both words, and without a view there is nobody to tell.
    if (view_ && row->auxparam.strstr("restartGPS") >= 0) view_->EndProperties_restartGPS();
    if (view_ && row->auxparam.strstr("restartSW") >= 0) view_->AvisarReinicioRequerido();
    return row->Modifica_Campo_Global(val, error);
}

bool TConfigManager::Campo_Global_Editable(TEnumCampo field) const {
    const TCampoConfigBase* row = BuscaProperty(field);
    return !row || row->Campo_Global_Editable();
}

bool TConfigManager::Get_Lista_Campo(IDCcoord* idc, TEnumCampo field, VectorP<TValCampo>& values) {
    TCampoConfigBase* row = BuscaProperty(field);
    // A row that has no list of its own falls back on the general one for the field.
    return row && (row->Get_Lista_Campo(values) || TElementoGPS::Get_Lista_Campo(idc, field, values));
}

bool TConfigManager::Get_DataField_List(TEnumCampo field, TstringConfig*& setting,
                                        TstringConfigRtng*& profile) {
    // The cast gives null both for an unknown field and for a plain setting, so one test covers
    // the two.
    auto* special = dynamic_cast<TCampoConfigRaro*>(BuscaProperty(field));
    return special && special->Get_DataField_List(field, setting, profile);
}

TEnumTipoMagnitudes TConfigManager::Magnitud_Campo(TEnumCampo field) const {
    const TCampoConfigBase* row = BuscaProperty(field);
    // The :: picks the free function; without it the name would mean this method.
    return row ? row->Magnitud_Campo() : ::Magnitud_Campo(field);
}

int TConfigManager::GetComandaCampo(TEnumCampo field, DString& parameter) {
    const TCampoConfigBase* row = BuscaProperty(field);
    return row ? row->GetComandaCampo(parameter) : -1;
}

bool TConfigManager::PintaPropiedad(IDC& idc, const TRectIG& r, TColorIG& background, TColorIG& ink,
                                    TEnumCampo field, TValCampo* val, bool withText) {
    TCampoConfigBase* row = BuscaProperty(field);
    return (row && row->PintaPropiedad(idc, r, background, ink)) ||
           TElementoGPS::PintaPropiedad(idc, r, background, ink, field, val, withText);
}

bool TConfigManager::PropiedadDeleteable(TEnumCampo field) {
    const TCampoConfigBase* row = BuscaProperty(field);
    return row && row->EsDeletable();
}

// ---- The root

TConfigManagerMain::TConfigManagerMain(TVisor_VarnoGPS_Comun* view) : TConfigManager(nullptr, view) {
    mayGoUp_ = false;
}

void TConfigManagerMain::GetXMLOptionsPath(TStringNomFitx& name) {
    name = "options.vxml";
    name.Set_Path_Exe();
}

bool TConfigManagerMain::Load_XML(DString& error) {
    // nombre holds the path while the file is read, and keeps it if the root has no name. The
    // title doesn't suffer, as Nom__Elemento of the root gives the program's name.
    GetXMLOptionsPath(nombre);
    TItemXML root("TConfigManager");
    return TGestorXML().Lee(nombre, root, error) && Lee_XML(root);
}

void TConfigManagerMain::Load_Idiomas() {
    TItemXML root("TConfigManager");
    DString error;
    // The definition is part of the code, so the language can be chosen without the options file.
    // Having an "extype", the row becomes a TCampoConfigRaro, for which ReadRow doesn't read
    // "type".
    TGestorXML().Lee_Str(
        "<TConfigManager><Property name=\"{G3}\" type=\"4\" extype=\"31\"/></TConfigManager>", root, error);
    Lee_XML(root);
    nombre = PtrIdiomaDef->ProgramName();
}

void TConfigManagerMain::Nom__Elemento(DString& text) { text = PtrIdiomaDef->ProgramName(); }

int TConfigManagerMain::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) {
    if (!TConfigManager::SetMenuPopup(menu, flags, index)) return false;
    menu.Anyade_Comanda(kShowFileCommand);
    // The same command a second time, now with its own caption and the settings file as its
    // parameter.
    menu.Anyade_Comanda(kShowFileCommand, false, "Explore GPS.INI", Config->File());
    menu.Anyade_Comanda(CMD_SearchOptionsTag);
    return true;
}
