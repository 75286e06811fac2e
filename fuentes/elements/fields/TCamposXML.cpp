#include "elements/fields/TCamposXML.h"

#include <cstring>

#include "base/TStringNomFitx.h"
#include "elements/fields/FieldCatalogue.h"
#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/markup/TGestorXML.h"

TCamposXML CamposXML;

static int Integer(const TItemXML& item, const char* attribute, int defecto = 0) {
    const DString t = item[attribute];
    return t.strlen() ? t.atoi() : defecto;
}

void TCamposXML::TCamposTypeXML::Lee_XML(const TItemXML& item) {
    tipo = Integer(item, "type");
    subtipo = Integer(item, "stype", -1);
    prefijo = item["gpxextPref"];
    campo_principal = campo_icono = kNoField;
    campos.Vacia();
    AddChildren(campos, item, TTipoObjetoGPS(tipo), DString() << tipo << "/" << subtipo << "/" << prefijo);
}

// `place` tells the property's place in the definitions: the key of one without its own.
void TCamposXML::TCamposTypeXML::AddChildren(TCampos& lista, const TItemXML& item, TTipoObjetoGPS t,
                                             const DString& place) {
    int n = 0;
    for (int i = 0; i < item.Numero(); i++)
        if (item[i].Nombre == "Property") AddField(lista, item[i], t, DString(place) << "/" << ++n);
}

void TCamposXML::TCamposTypeXML::AddCamposXML(TCampos& lista, const TItemXML& item, TTipoObjetoGPS t) {
    AddField(lista, item, t, DString() << int(t) << "+" << lista.Numero() + 1);
}

void TCamposXML::TCamposTypeXML::AddField(TCampos& lista, const TItemXML& item, TTipoObjetoGPS t,
                                          const DString& place) {
    const int mostrar = Integer(item, "show", 1), hijos = item.CuentaItems("Property");
    auto campo = TEnumCampo(Integer(item, "field"));
    if (!*item["field"]) {
        DString clave = item["id"];
        if (!clave.strlen()) clave << "Auto::" << place << "/" << item["name"];
        const int comando = Integer(item, "command");
        const TEnumTipoMagnitudes magnitud = comando >= 1 ? MAG_CommandField
                                             : hijos      ? MAG_GroupField
                                                          : MagnitudeOfFile(Integer(item, "magn"));
        campo = RegistraCampo(clave, item["name"], magnitud, hijos ? -1 : int(t), comando, mostrar);
    }
    if (Integer(item, "main")) campo_principal = campo;
    if (Integer(item, "icon")) campo_icono = campo;
    TDatosCampo& d = *lista.Anyade(campo);
    d.ordenable = Integer(item, "sort");
    d.mostrar = mostrar;
    if (hijos) AddChildren(d.GetCampos(), item, t, place);
}

void TCamposXML::Init() {
    if (cargado) return;
    cargado = true;
    TStringNomFitx fichero = "properties.vxml";
    fichero.Set_Path_Exe();
    TItemXML raiz("VarnoGPSPropertiesDef");
    DString error;
    if (!TGestorXML().Lee(fichero, raiz, error)) return Warning_VarnoGPS(39001, error, 1);
    tipos.clear();
    for (int i = 0; i < raiz.Numero(); i++) {
        if (!(raiz[i].Nombre == "ElementProperties")) continue;
        tipos.push_back(std::make_unique<TCamposTypeXML>());
        tipos.back()->Lee_XML(raiz[i]);
    }
}

void TCamposXML::DeleteGlobals() { tipos.clear(); }

TCamposXML::TCamposTypeXML* TCamposXML::Busca(TTipoObjetoGPS tipo, int subtipo, const char* nombre) {
    for (const auto& t : tipos)
        if (t->tipo == tipo && (t->subtipo == subtipo || t->subtipo == -1) &&
            std::strstr(nombre ? nombre : "", t->prefijo))
            return t.get();
    return nullptr;
}

bool TCamposXML::Obten_Campos_Props(TCampos& campos, TTipoObjetoGPS tipo, int subtipo, const char* nombre) {
    Init();
    const TCamposTypeXML* t = Busca(tipo, subtipo, nombre);
    if (!t) return false;
    for (const TDatosCampo& d : t->campos) campos.Anyade(new TDatosCampo(d));
    return true;
}

bool TCamposXML::Obten_SubCampos_Props(TEnumCampo campo, TCampos& campos, TTipoObjetoGPS tipo, int subtipo,
                                       const char* nombre) {
    TCamposTypeXML* t = Busca(tipo, subtipo, nombre);
    const TCampos* subs = t ? t->campos.BuscaSubM(campo) : nullptr;
    if (!subs) return false;
    for (const TDatosCampo& d : *subs) campos.Anyade(d.campo);
    return true;
}

bool TCamposXML::Obten_Campos_Props_PorOrdenarWpts(TCampos& campos, TTipoObjetoGPS tipo, int subtipo,
                                                   const char* nombre) {
    Init();
    const TCamposTypeXML* t = Busca(tipo, subtipo, nombre);
    if (!t) return false;
    for (const TDatosCampo& d : t->campos) {
        if (d.ordenable)
            campos.Anyade(d.campo);
        else if (d.subcampos)
            for (const TDatosCampo& sub : *d.subcampos)
                if (sub.ordenable) campos.Anyade(sub.campo);
    }
    return true;
}

TEnumCampo TCamposXML::Get_Campo_Main(TTipoObjetoGPS tipo, int subtipo, const char* nombre) {
    Init();
    const TCamposTypeXML* t = Busca(tipo, subtipo, nombre);
    return t ? t->campo_principal : kNoField;
}

TEnumCampo TCamposXML::Get_Campo_Icon(TTipoObjetoGPS tipo, int subtipo, const char* nombre) {
    Init();
    const TCamposTypeXML* t = Busca(tipo, subtipo, nombre);
    return t ? t->campo_icono : kNoField;
}

bool TCamposXML::Lee_Props_XML(TFicheroZKV& fichero, DString& error) {
    cargado = true;
    TItemXML item("Properties");
    return TGestorXML().LeeItem(fichero, item, error) && Lee_Props_XML(item, error);
}

bool TCamposXML::Lee_Props_XML(const TItemXML& item, DString&) {
    auto t = std::make_unique<TCamposTypeXML>();
    t->Lee_XML(item);
    t->tipo = OBJ_Map;
    tipos.push_back(std::move(t));
    return true;
}
