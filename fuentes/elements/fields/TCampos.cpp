/*
 * Keeps lists of fields as trees, copies and sorts them, and turns them into settings text and
 * back. An entry may own a sub-list, so copying an entry copies its list, which copies its entries
 * in turn. operator>> writes number, width and registration of the top entries; sub-fields, labels
 * and groups are not written. operator<< splits text into groups and items, and ReadField
 * registers a field again where the text carries its key, before adding it.
 */
#include "elements/fields/TCampos.h"

#include <cstring>

#include "elements/fields/FieldCatalogue.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

TDatosCampo::TDatosCampo(TEnumCampo field) : campo(field) {}
// Defined here because the header declares the entry before TCampos is complete, and unique_ptr
// needs the complete type to delete it.
TDatosCampo::~TDatosCampo() = default;

TDatosCampo::TDatosCampo(const TDatosCampo& other)
    : campo(other.campo),
      ancho(other.ancho),
      ordenable(other.ordenable),
      mostrar(other.mostrar),
      grupo(other.grupo),
      subcampos(other.subcampos ? std::make_unique<TCampos>(*other.subcampos) : nullptr),
      etiqueta(other.etiqueta) {}

TDatosCampo& TDatosCampo::operator=(const TDatosCampo& other) {
    // Moving the new sub-list in destroys the old one, and `other` with it, so everything is
    // copied beforehand. This covers self-assignment too.
    TDatosCampo copy(other);  // `other` may stand in our own sub-list
    campo = copy.campo;
    ancho = copy.ancho;
    ordenable = copy.ordenable;
    mostrar = copy.mostrar;
    grupo = copy.grupo;
    subcampos = std::move(copy.subcampos);
    etiqueta = std::move(copy.etiqueta);
    return *this;
}

TCampos& TDatosCampo::GetCampos() {
    if (!subcampos) subcampos = std::make_unique<TCampos>();
    return *subcampos;
}

void TDatosCampo::Anyade(TEnumCampo sub) { GetCampos().Anyade(sub); }

// "description:fields"; without a colon all are fields.
static void SplitGroup(const DString& group, DString& description, DString& fields) {
    // Without a colon the index is -1, so the fields start at 0 and take in the whole text.
    const int colon = group.strchr(':');
    description = colon < 0 ? DString() : group.SubString(0, colon);
    fields = group.SubString(colon + 1);
}

void TDatosCampo::GetDescripcionGrupo(int group, DString& text) {
    VectorS<DString> groups;
    DString(Config->Campos.Fields_List_MovingMap).Separa_En_Palabras(";", groups);
    if (!groups.Existe(group)) return;
    DString fields;
    SplitGroup(groups[group], text, fields);
    TIdiomaDef::Sustituye_Id_Idioma(text);
}

TCampos& TCampos::operator=(const TCampos& other) {
    if (this == &other) return *this;
    TCampos copy;
    for (const TDatosCampo& d : other) copy.Anyade(new TDatosCampo(d));
    // Picks the move assignment, so it doesn't call itself. Until then the old list is intact,
    // which matters when `other` is a sub-list of one of its entries.
    return *this = std::move(copy);
}

TDatosCampo* TCampos::Anyade(TEnumCampo field, const char* label) {
    auto* d = new TDatosCampo(field);
    d->etiqueta = label;
    Anyade(d);
    return d;
}

int TCampos::Busca(TEnumCampo field) const {
    for (int i = 0; i < Numero(); i++)
        if ((*this)[i].campo == field) return i;
    return -1;
}

// Null both for an absent field and for one without sub-fields. Only the top level is searched.
TCampos* TCampos::BuscaSubM(TEnumCampo field) {
    const int i = Busca(field);
    return i < 0 ? nullptr : (*this)[i].subcampos.get();
}

void TCampos::Elimina(TEnumCampo field) {
    const int i = Busca(field);
    if (i >= 0) Elimina(i);
}

void TCampos::Rellenate(const int* fields, int n) {
    for (int i = 0; i < n && fields[i] >= 0; i++) Anyade(TEnumCampo(fields[i]));
}

// Entries without a group, at -1, come first. Accents are dropped from both names so that accented
// letters sort beside their plain ones.
int func_reordenar_campos(const TDatosCampo& a, const TDatosCampo& b, void*) {
    if (a.grupo != b.grupo) return a.grupo - b.grupo;
    DString nameA, nameB;
    Nombre_Campo(a.campo, nameA);
    Nombre_Campo(b.campo, nameB);
    for (DString* name : {&nameA, &nameB}) name->SimplificaAcentosEnyesEtc();
    return nameA.Strcmpi(nameB);
}

void TCampos::ReordenaAlpha(int first, int last, bool) {
    if (first == -1 && last == -1) {
        first = 0;
        last = Numero() - 1;
    }
    QuickSortF(first, last, func_reordenar_campos);
}

void TCampos::Cancela_Forma_Arbol() {
    // Both loops run backwards. Insertions at i + 1 then don't move entries still to be visited,
    // and the sub-fields keep their order: for A with x and y, then B, y goes in first, then x
    // before it, giving A, x, y, B.
    for (int i = Numero() - 1; i >= 0; i--) {
        TCampos* subs = (*this)[i].subcampos.get();
        for (int j = subs ? subs->Numero() - 1 : -1; j >= 0; j--) Anyade(subs->Eliminado_Objeto(j), i + 1);
    }
}

// ---- As text

// Between quotes, where no separator counts. A colon becomes ";".
static void WriteText(DString& out, DString text) {
    text.Sustituye(':', ';');
    // A double quote inside would end the quoted text early. ReadText doesn't bring it back: it
    // stays an apostrophe.
    text.Sustituye('"', '\'');
    out << "\"" << text << "\"";
}

static DString ReadText(DString text) {
    text.Saca_Comillas();
    text.Sustituye(';', ':');
    return text;
}

void TCampos::operator>>(DString& text) const {
    for (const TDatosCampo& d : *this) {
        const TCampoRegistrado* r = RegisteredFields().Busca(d.campo);
        text << int(d.campo);
        // The parts are told by position, so a registered field writes its width even when it is
        // -1.
        if (d.ancho > 0 || r) text << ":" << d.ancho;
        if (r) {
            text << ":";
            WriteText(text, r->clave);
            text << ":";
            WriteText(text, r->nombre);
            text << ":" << r->magnitud << ":" << r->grupo;
        }
        text << ",";
    }
}

// "field", "field:width" or "field:width:key:name:magnitude:group"
static void ReadField(TCampos& fields, const DString& text, int group) {
    VectorS<DString> parts;
    text.Separa_En_Palabras(":", parts);
    const int n = parts.Numero();
    TEnumCampo field = TEnumCampo(text.atoi());
    // The number in the text may belong to another field in this run, so the key decides and
    // registration gives the number to use.
    if (n >= 6)
        field = RegistraCampo(ReadText(parts[2]), ReadText(parts[3]), MagnitudeOfFile(parts[4].atoi()),
                              parts[5].atoi(), -1, 1);
    if (field < 0) return;
    TDatosCampo* d = fields.Anyade(field);
    if (n >= 2) d->ancho = parts[1].atoi();
    d->grupo = group;
}

void TCampos::operator<<(const char* text) {
    VectorS<DString> groups, items;
    DString(text).Separa_En_Palabras(";", groups);
    for (int g = 0; g < groups.Numero(); g++) {
        DString description, list = groups[g];
        // In a single group a colon belongs to an item: "5,7:120," would otherwise split into the
        // description "5,7" and the field 120.
        const bool grouped = groups.Numero() > 1;
        if (grouped) SplitGroup(groups[g], description, list);
        items.Vacia();
        list.Separa_En_Palabras(",", items);
        for (const DString& item : items) ReadField(*this, item, grouped ? g : -1);
    }
}
