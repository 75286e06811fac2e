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
    nuevo.Valor = Valor;
    nuevo.EsAtributo = EsAtributo;
    nuevo.hijos_.reserve(hijos_.size());
    for (const auto& hijo : hijos_) hijo->CloneTo(*nuevo.hijos_.emplace_back(std::make_unique<TItemXML>()));
    copia = std::move(nuevo);
}

long long TItemXML::MemoriaUsada() const {
    long long total =
        sizeof *this + Nombre.memsize() + Valor.memsize() + hijos_.capacity() * sizeof hijos_[0];
    for (const auto& hijo : hijos_) total += hijo->MemoriaUsada();
    return total;
}

TItemXML& TItemXML::operator[](int i) {
    if (!Existe(i)) Error_Vectores_DG_i(0, 7);
    return *hijos_[i];
}

const TItemXML& TItemXML::operator[](int i) const {
    if (!Existe(i)) Error_Vectores_DG_i(0, 9);
    return *hijos_[i];
}

TItemXML* TItemXML::at(int i) { return Existe(i) ? hijos_[i].get() : nullptr; }
const TItemXML* TItemXML::at(int i) const { return Existe(i) ? hijos_[i].get() : nullptr; }

int TItemXML::CuentaItems(const char* nombre) const {
    int n = 0;
    for (const auto& hijo : hijos_) n += hijo->Nombre == nombre;
    return n;
}

const char* TItemXML::operator[](const char* nombre) const {
    for (const auto& hijo : hijos_)
        if (hijo->Nombre == nombre) return hijo->Valor.c_str();
    return "";
}

const TItemXML* TItemXML::Busca_Item(const char* nombre) const {
    if (Nombre == nombre) return this;
    for (const auto& hijo : hijos_)
        if (const TItemXML* hallado = std::as_const(*hijo).Busca_Item(nombre)) return hallado;
    return nullptr;
}

TItemXML* TItemXML::Busca_Item(const char* nombre) {
    return const_cast<TItemXML*>(std::as_const(*this).Busca_Item(nombre));
}

TItemXML* Busca_Item(TItemXML* item, const char* nombre) { return item ? item->Busca_Item(nombre) : nullptr; }

TItemXML* TItemXML::NewItem(const char* nombre) { return &Nuevo(nombre, false, -1); }

void TItemXML::AddItem(TItemXML* ahora_suyo) {
    if (ahora_suyo) hijos_.emplace_back(ahora_suyo);
}

void TItemXML::Elimina(int i) {
    if (Existe(i)) hijos_.erase(hijos_.begin() + i);
}

TItemXML& TItemXML::Nuevo(const char* nombre, bool atributo, int pos) {
    auto hijo = std::make_unique<TItemXML>(nombre);
    hijo->EsAtributo = atributo;
    return **hijos_.insert(Existe(pos) ? hijos_.begin() + pos : hijos_.end(), std::move(hijo));
}

void TItemXML::AddStr(const char* nombre, const char* valor, bool atributo, int pos, bool con_vacio) {
    if (con_vacio || (valor && *valor)) Nuevo(nombre, atributo, pos).Valor = valor;
}

void TItemXML::AddStr(const char* nombre, const CDString& valor, bool atributo, int pos, bool con_vacio) {
    if (con_vacio || valor.strlen() > 0) Nuevo(nombre, atributo, pos).Valor = valor;
}

void TItemXML::AddInt(const char* nombre, int valor, bool atributo, int pos) {
    Nuevo(nombre, atributo, pos).Valor << valor;
}

void TItemXML::AddIntHex(const char* nombre, unsigned valor, bool atributo, int pos) {
    Nuevo(nombre, atributo, pos).Valor.Dsprintf("%X", valor);
}

void TItemXML::AddFloat(const char* nombre, float valor, int decimales, bool atributo) {
    char texto[400];
    auto fin = std::to_chars(texto, texto + sizeof texto, valor, std::chars_format::fixed,
                             std::clamp(decimales, 0, 60))
                   .ptr;
    Nuevo(nombre, atributo, -1).Valor.Anyade(texto, static_cast<int>(fin - texto));
}

void TItemXML::AddTempsX(const char* nombre, const TTempsUTC& valor, bool atributo) {
    Nuevo(nombre, atributo, -1).Valor = Set_Temps_GPX(valor);
}

bool TItemXML::GetValorTempsX(const char* nombre, TTempsUTC& valor) const {
    return Lee_Temps_GPX((*this)[nombre], valor);
}
