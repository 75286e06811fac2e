/*
 * Reads definitions of property sheets from XML into trees of fields and answers questions about
 * them. Lee_XML fills one definition, with AddChildren and AddField calling each other down the
 * nested properties and registering new fields on the way. Queries go through Busca, and most call
 * Init first, which reads the program's file once. A map's set is filled through Lee_Props_XML
 * instead.
 */
#include "elements/fields/TCamposXML.h"

#include <cstring>

#include "base/TStringNomFitx.h"
#include "elements/fields/FieldCatalogue.h"
#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/markup/TGestorXML.h"

TCamposXML CamposXML;

// An empty attribute counts as absent: stype="" gives the fallback, stype="0" gives 0.
static int Integer(const TItemXML& item, const char* attribute, int fallback = 0) {
    const DString t = item[attribute];
    return t.strlen() ? t.atoi() : fallback;
}

void TCamposXML::TCamposTypeXML::Lee_XML(const TItemXML& item) {
    tipo = Integer(item, "type");
    subtipo = Integer(item, "stype", -1);
    prefijo = item["gpxextPref"];
    // Reset before the children are read, because AddField sets both while it descends. With
    // several marked properties, the last one read stays.
    campo_principal = campo_icono = kNoField;
    campos.Vacia();
    AddChildren(campos, item, TTipoObjetoGPS(tipo), DString() << tipo << "/" << subtipo << "/" << prefijo);
}

// `place` tells the property's place in the definitions: the key of one without its own.
void TCamposXML::TCamposTypeXML::AddChildren(TCampos& list, const TItemXML& item, TTipoObjetoGPS t,
                                             const DString& place) {
    // Counts properties only, so other elements between them don't shift the keys. The third
    // property of type 2 with prefix groundspeak has the place "2/-1/groundspeak/3", and its first
    // child adds "/1".
    int n = 0;
    for (int i = 0; i < item.Numero(); i++)
        if (item[i].Nombre == "Property") AddField(list, item[i], t, DString(place) << "/" << ++n);
}

void TCamposXML::TCamposTypeXML::AddCamposXML(TCampos& list, const TItemXML& item, TTipoObjetoGPS t) {
    // The place comes from the list's present length: type 2 with four fields gives "2+5". The
    // plus sign keeps it apart from the places made by Lee_XML.
    AddField(list, item, t, DString() << int(t) << "+" << list.Numero() + 1);
}

void TCamposXML::TCamposTypeXML::AddField(TCampos& list, const TItemXML& item, TTipoObjetoGPS t,
                                          const DString& place) {
    const int show = Integer(item, "show", 1), children = item.CuentaItems("Property");
    auto field = TEnumCampo(Integer(item, "field"));
    // A property with a field number is built in: nothing is registered, and its name, key and
    // magnitude are ignored.
    if (!*item["field"]) {
        DString key = item["id"];
        if (!key.strlen()) key << "Auto::" << place << "/" << item["name"];
        const int command = Integer(item, "command");
        // A command takes precedence over children. A property with children is registered under
        // -1 instead of the element's type.
        const TEnumTipoMagnitudes quantity = command >= 1 ? MAG_CommandField
                                             : children   ? MAG_GroupField
                                                          : MagnitudeOfFile(Integer(item, "magn"));
        field = RegistraCampo(key, item["name"], quantity, children ? -1 : int(t), command, show);
    }
    if (Integer(item, "main")) campo_principal = field;
    if (Integer(item, "icon")) campo_icono = field;
    TDatosCampo& d = *list.Anyade(field);
    d.ordenable = Integer(item, "sort");
    d.mostrar = show;
    if (children) AddChildren(d.GetCampos(), item, t, place);
}

void TCamposXML::Init() {
    if (cargado) return;
    // Set before reading, so a missing or broken file is tried, and warned about, only once.
    cargado = true;
    TStringNomFitx file = "properties.vxml";
    file.Set_Path_Exe();
    TItemXML root("VarnoGPSPropertiesDef");
    DString error;
    if (!TGestorXML().Lee(file, root, error)) return Warning_VarnoGPS(39001, error, 1);
    tipos.clear();
    for (int i = 0; i < root.Numero(); i++) {
        if (!(root[i].Nombre == "ElementProperties")) continue;
        tipos.push_back(std::make_unique<TCamposTypeXML>());
        tipos.back()->Lee_XML(root[i]);
    }
}

// Leaves cargado as it is, so after loading, later queries find no definition instead of reading
// the file again.
void TCamposXML::DeleteGlobals() { tipos.clear(); }

// strstr finds an empty prefix in every name, so such a definition hides later ones for the same
// type and sub-type. Specific prefixes must therefore stand first.
TCamposXML::TCamposTypeXML* TCamposXML::Busca(TTipoObjetoGPS type, int subtype, const char* name) {
    for (const auto& t : tipos)
        if (t->tipo == type && (t->subtipo == subtype || t->subtipo == -1) &&
            std::strstr(name ? name : "", t->prefijo))
            return t.get();
    return nullptr;
}

bool TCamposXML::Obten_Campos_Props(TCampos& fields, TTipoObjetoGPS type, int subtype, const char* name) {
    Init();
    const TCamposTypeXML* t = Busca(type, subtype, name);
    if (!t) return false;
    // Full copies with sub-fields and flags, so the caller may change them without touching the
    // definition.
    for (const TDatosCampo& d : t->campos) fields.Anyade(new TDatosCampo(d));
    return true;
}

// Doesn't call Init, so the definitions must be loaded already. Only field numbers are passed on;
// sort and show flags take their defaults.
bool TCamposXML::Obten_SubCampos_Props(TEnumCampo field, TCampos& fields, TTipoObjetoGPS type, int subtype,
                                       const char* name) {
    TCamposTypeXML* t = Busca(type, subtype, name);
    const TCampos* subs = t ? t->campos.BuscaSubM(field) : nullptr;
    if (!subs) return false;
    for (const TDatosCampo& d : *subs) fields.Anyade(d.campo);
    return true;
}

bool TCamposXML::Obten_Campos_Props_PorOrdenarWpts(TCampos& fields, TTipoObjetoGPS type, int subtype,
                                                   const char* name) {
    Init();
    const TCamposTypeXML* t = Busca(type, subtype, name);
    if (!t) return false;
    for (const TDatosCampo& d : t->campos) {
        // Sub-fields are looked at only when their parent isn't sortable itself.
        if (d.ordenable)
            fields.Anyade(d.campo);
        else if (d.subcampos)
            for (const TDatosCampo& sub : *d.subcampos)
                if (sub.ordenable) fields.Anyade(sub.campo);
    }
    return true;
}

TEnumCampo TCamposXML::Get_Campo_Main(TTipoObjetoGPS type, int subtype, const char* name) {
    Init();
    const TCamposTypeXML* t = Busca(type, subtype, name);
    return t ? t->campo_principal : kNoField;
}

TEnumCampo TCamposXML::Get_Campo_Icon(TTipoObjetoGPS type, int subtype, const char* name) {
    Init();
    const TCamposTypeXML* t = Busca(type, subtype, name);
    return t ? t->campo_icono : kNoField;
}

bool TCamposXML::Lee_Props_XML(TFicheroZKV& file, DString& error) {
    // Keeps a later Init from reading the program's file into this set and clearing the map's
    // definition.
    cargado = true;
    TItemXML item("Properties");
    return TGestorXML().LeeItem(file, item, error) && Lee_Props_XML(item, error);
}

bool TCamposXML::Lee_Props_XML(const TItemXML& item, DString&) {
    auto t = std::make_unique<TCamposTypeXML>();
    t->Lee_XML(item);
    // Must follow Lee_XML, which sets the type from the file. Whatever the file says, the
    // definition is then found for maps.
    t->tipo = OBJ_Map;
    tipos.push_back(std::move(t));
    return true;
}
