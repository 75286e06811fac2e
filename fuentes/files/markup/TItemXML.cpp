#include "files/markup/TItemXML.h"

#include "base/Vectors.h"

#include <charconv>
#include <cstring>

TItemXML::TItemXML(const char* nombre) : Nombre(nombre) {}
TItemXML::~TItemXML() = default;
TItemXML::TItemXML(TItemXML&&) noexcept = default;
TItemXML& TItemXML::operator=(TItemXML&&) noexcept = default;

void TItemXML::Vacia() { *this = TItemXML(); }

void TItemXML::Swap(TItemXML& otro) { std::swap(*this, otro); }

void TItemXML::CloneTo(TItemXML& copia) const {
    TItemXML nuevo;
    nuevo.Nombre = Nombre;
    nuevo.Value = Value;
    nuevo.IsAttribute = IsAttribute;
    nuevo.children_.reserve(children_.size());
    for (const auto& hijo : children_)
        hijo->CloneTo(*nuevo.children_.emplace_back(std::make_unique<TItemXML>()));
    copia = std::move(nuevo);
}

long long TItemXML::MemoriaUsada() const {
    long long total =
        sizeof *this + Nombre.memsize() + Value.memsize() + children_.capacity() * sizeof children_[0];
    for (const auto& hijo : children_) total += hijo->MemoriaUsada();
    return total;
}

TItemXML& TItemXML::operator[](int i) {
    if (!Existe(i)) Error_Vectores_DG_i(0, 7);
    return *children_[i];
}

const TItemXML& TItemXML::operator[](int i) const {
    if (!Existe(i)) Error_Vectores_DG_i(0, 9);
    return *children_[i];
}

TItemXML* TItemXML::at(int i) { return Existe(i) ? children_[i].get() : nullptr; }
const TItemXML* TItemXML::at(int i) const { return Existe(i) ? children_[i].get() : nullptr; }

int TItemXML::CuentaItems(const char* nombre) const {
    int n = 0;
    for (const auto& hijo : children_) n += hijo->Nombre == nombre;
    return n;
}

const char* TItemXML::operator[](const char* nombre) const {
    for (const auto& hijo : children_)
        if (hijo->Nombre == nombre) return hijo->Value.c_str();
    return "";
}

const TItemXML* TItemXML::Busca_Item(const char* nombre) const {
    if (Nombre == nombre) return this;
    for (const auto& hijo : children_)
        if (const TItemXML* found = std::as_const(*hijo).Busca_Item(nombre)) return found;
    return nullptr;
}

TItemXML* TItemXML::Busca_Item(const char* nombre) {
    return const_cast<TItemXML*>(std::as_const(*this).Busca_Item(nombre));
}

TItemXML* Busca_Item(TItemXML* item, const char* nombre) { return item ? item->Busca_Item(nombre) : nullptr; }

TItemXML* TItemXML::NewItem(const char* nombre) { return &Nuevo(nombre, false, -1); }

void TItemXML::AddItem(TItemXML* nowItsOwn) {
    if (nowItsOwn) children_.emplace_back(nowItsOwn);
}

void TItemXML::Elimina(int i) {
    if (Existe(i)) children_.erase(children_.begin() + i);
}

TItemXML& TItemXML::Nuevo(const char* nombre, bool attribute, int pos) {
    auto hijo = std::make_unique<TItemXML>(nombre);
    hijo->IsAttribute = attribute;
    return **children_.insert(Existe(pos) ? children_.begin() + pos : children_.end(), std::move(hijo));
}

void TItemXML::AddStr(const char* nombre, const char* valor, bool attribute, int pos, bool withEmpty) {
    if (withEmpty || (valor && *valor)) Nuevo(nombre, attribute, pos).Value = valor;
}

void TItemXML::AddStr(const char* nombre, const CDString& valor, bool attribute, int pos, bool withEmpty) {
    if (withEmpty || valor.strlen() > 0) Nuevo(nombre, attribute, pos).Value = valor;
}

void TItemXML::AddInt(const char* nombre, int valor, bool attribute, int pos) {
    Nuevo(nombre, attribute, pos).Value << valor;
}

void TItemXML::AddIntHex(const char* nombre, unsigned valor, bool attribute, int pos) {
    Nuevo(nombre, attribute, pos).Value.Dsprintf("%X", valor);
}

void TItemXML::AddFloat(const char* nombre, float valor, int decimals, bool attribute) {
    char texto[400];
    auto fin = std::to_chars(texto, texto + sizeof texto, valor, std::chars_format::fixed,
                             std::clamp(decimals, 0, 60))
                   .ptr;
    Nuevo(nombre, attribute, -1).Value.Anyade(texto, static_cast<int>(fin - texto));
}

void TItemXML::AddTempsX(const char* nombre, const TTempsUTC& valor, bool attribute) {
    Nuevo(nombre, attribute, -1).Value = Set_Temps_GPX(valor);
}

bool TItemXML::GetValorTempsX(const char* nombre, TTempsUTC& valor) const {
    return Lee_Temps_GPX((*this)[nombre], valor);
}
