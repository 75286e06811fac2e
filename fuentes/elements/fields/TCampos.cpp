#include "elements/fields/TCampos.h"

#include <cstring>

#include "elements/fields/FieldCatalogue.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

TDatosCampo::TDatosCampo(TEnumCampo campo) : campo(campo) {}
TDatosCampo::~TDatosCampo() = default;

TDatosCampo::TDatosCampo(const TDatosCampo& otro)
    : campo(otro.campo),
      ancho(otro.ancho),
      ordenable(otro.ordenable),
      mostrar(otro.mostrar),
      grupo(otro.grupo),
      subcampos(otro.subcampos ? std::make_unique<TCampos>(*otro.subcampos) : nullptr),
      etiqueta(otro.etiqueta) {}

TDatosCampo& TDatosCampo::operator=(const TDatosCampo& otro) {
    TDatosCampo copia(otro);  // `otro` may stand in our own sub-list
    campo = copia.campo;
    ancho = copia.ancho;
    ordenable = copia.ordenable;
    mostrar = copia.mostrar;
    grupo = copia.grupo;
    subcampos = std::move(copia.subcampos);
    etiqueta = std::move(copia.etiqueta);
    return *this;
}

TCampos& TDatosCampo::GetCampos() {
    if (!subcampos) subcampos = std::make_unique<TCampos>();
    return *subcampos;
}

void TDatosCampo::Anyade(TEnumCampo sub) { GetCampos().Anyade(sub); }

// "description:fields"; without a colon all are fields.
static void SplitGroup(const DString& grupo, DString& descripcion, DString& campos) {
    const int colon = grupo.strchr(':');
    descripcion = colon < 0 ? DString() : grupo.SubString(0, colon);
    campos = grupo.SubString(colon + 1);
}

void TDatosCampo::GetDescripcionGrupo(int grupo, DString& texto) {
    VectorS<DString> groups;
    DString(Config->Campos.Fields_List_MovingMap).Separa_En_Palabras(";", groups);
    if (!groups.Existe(grupo)) return;
    DString campos;
    SplitGroup(groups[grupo], texto, campos);
    TIdiomaDef::Sustituye_Id_Idioma(texto);
}

TCampos& TCampos::operator=(const TCampos& otra) {
    if (this == &otra) return *this;
    TCampos copia;
    for (const TDatosCampo& d : otra) copia.Anyade(new TDatosCampo(d));
    return *this = std::move(copia);
}

TDatosCampo* TCampos::Anyade(TEnumCampo campo, const char* etiqueta) {
    auto* d = new TDatosCampo(campo);
    d->etiqueta = etiqueta;
    Anyade(d);
    return d;
}

int TCampos::Busca(TEnumCampo campo) const {
    for (int i = 0; i < Numero(); i++)
        if ((*this)[i].campo == campo) return i;
    return -1;
}

TCampos* TCampos::BuscaSubM(TEnumCampo campo) {
    const int i = Busca(campo);
    return i < 0 ? nullptr : (*this)[i].subcampos.get();
}

void TCampos::Elimina(TEnumCampo campo) {
    const int i = Busca(campo);
    if (i >= 0) Elimina(i);
}

void TCampos::Rellenate(const int* campos, int n) {
    for (int i = 0; i < n && campos[i] >= 0; i++) Anyade(TEnumCampo(campos[i]));
}

int func_reordenar_campos(const TDatosCampo& a, const TDatosCampo& b, void*) {
    if (a.grupo != b.grupo) return a.grupo - b.grupo;
    DString nameA, nameB;
    Nombre_Campo(a.campo, nameA);
    Nombre_Campo(b.campo, nameB);
    for (DString* name : {&nameA, &nameB}) name->SimplificaAcentosEnyesEtc();
    return nameA.Strcmpi(nameB);
}

void TCampos::ReordenaAlpha(int primero, int ultimo, bool) {
    if (primero == -1 && ultimo == -1) {
        primero = 0;
        ultimo = Numero() - 1;
    }
    QuickSortF(primero, ultimo, func_reordenar_campos);
}

void TCampos::Cancela_Forma_Arbol() {
    for (int i = Numero() - 1; i >= 0; i--) {
        TCampos* subs = (*this)[i].subcampos.get();
        for (int j = subs ? subs->Numero() - 1 : -1; j >= 0; j--) Anyade(subs->Eliminado_Objeto(j), i + 1);
    }
}

// ---- As text

// Between quotes, where no separator counts. A colon becomes ";".
static void WriteText(DString& salida, DString texto) {
    texto.Sustituye(':', ';');
    texto.Sustituye('"', '\'');
    salida << "\"" << texto << "\"";
}

static DString ReadText(DString texto) {
    texto.Saca_Comillas();
    texto.Sustituye(';', ':');
    return texto;
}

void TCampos::operator>>(DString& texto) const {
    for (const TDatosCampo& d : *this) {
        const TCampoRegistrado* r = RegisteredFields().Busca(d.campo);
        texto << int(d.campo);
        if (d.ancho > 0 || r) texto << ":" << d.ancho;
        if (r) {
            texto << ":";
            WriteText(texto, r->clave);
            texto << ":";
            WriteText(texto, r->nombre);
            texto << ":" << r->magnitud << ":" << r->grupo;
        }
        texto << ",";
    }
}

// "field", "field:width" or "field:width:key:name:magnitude:group"
static void ReadField(TCampos& campos, const DString& texto, int grupo) {
    VectorS<DString> parts;
    texto.Separa_En_Palabras(":", parts);
    const int n = parts.Numero();
    TEnumCampo campo = TEnumCampo(texto.atoi());
    if (n >= 6)
        campo = RegistraCampo(ReadText(parts[2]), ReadText(parts[3]), MagnitudeOfFile(parts[4].atoi()),
                              parts[5].atoi(), -1, 1);
    if (campo < 0) return;
    TDatosCampo* d = campos.Anyade(campo);
    if (n >= 2) d->ancho = parts[1].atoi();
    d->grupo = grupo;
}

void TCampos::operator<<(const char* texto) {
    VectorS<DString> groups, items;
    DString(texto).Separa_En_Palabras(";", groups);
    for (int g = 0; g < groups.Numero(); g++) {
        DString descripcion, lista = groups[g];
        const bool grouped = groups.Numero() > 1;
        if (grouped) SplitGroup(groups[g], descripcion, lista);
        items.Vacia();
        lista.Separa_En_Palabras(",", items);
        for (const DString& item : items) ReadField(*this, item, grouped ? g : -1);
    }
}
