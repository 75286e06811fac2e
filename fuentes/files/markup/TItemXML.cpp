#include "files/markup/TItemXML.h"

#include "base/Vectors.h"

#include <charconv>
#include <cstring>

TItemXML::TItemXML(const char* name) : Nombre(name) {}
TItemXML::~TItemXML() = default;
TItemXML::TItemXML(TItemXML&&) noexcept = default;
TItemXML& TItemXML::operator=(TItemXML&&) noexcept = default;

void TItemXML::Vacia() { *this = TItemXML(); }

void TItemXML::Swap(TItemXML& other) { std::swap(*this, other); }

void TItemXML::CloneTo(TItemXML& copy) const {
    TItemXML fresh;
    fresh.Nombre = Nombre;
    fresh.Value = Value;
    fresh.IsAttribute = IsAttribute;
    fresh.children_.reserve(children_.size());
    for (const auto& child : children_)
        child->CloneTo(*fresh.children_.emplace_back(std::make_unique<TItemXML>()));
    copy = std::move(fresh);
}

long long TItemXML::MemoriaUsada() const {
    long long total =
        sizeof *this + Nombre.memsize() + Value.memsize() + children_.capacity() * sizeof children_[0];
    for (const auto& child : children_) total += child->MemoriaUsada();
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

int TItemXML::CuentaItems(const char* name) const {
    int n = 0;
    for (const auto& child : children_) n += child->Nombre == name;
    return n;
}

const char* TItemXML::operator[](const char* name) const {
    for (const auto& child : children_)
        if (child->Nombre == name) return child->Value.c_str();
    return "";
}

const TItemXML* TItemXML::Busca_Item(const char* name) const {
    if (Nombre == name) return this;
    for (const auto& child : children_)
        if (const TItemXML* found = std::as_const(*child).Busca_Item(name)) return found;
    return nullptr;
}

TItemXML* TItemXML::Busca_Item(const char* name) {
    return const_cast<TItemXML*>(std::as_const(*this).Busca_Item(name));
}

TItemXML* Busca_Item(TItemXML* item, const char* name) { return item ? item->Busca_Item(name) : nullptr; }

TItemXML* TItemXML::NewItem(const char* name) { return &Nuevo(name, false, -1); }

void TItemXML::AddItem(TItemXML* nowItsOwn) {
    if (nowItsOwn) children_.emplace_back(nowItsOwn);
}

void TItemXML::Elimina(int i) {
    if (Existe(i)) children_.erase(children_.begin() + i);
}

TItemXML& TItemXML::Nuevo(const char* name, bool attribute, int pos) {
    auto child = std::make_unique<TItemXML>(name);
    child->IsAttribute = attribute;
    return **children_.insert(Existe(pos) ? children_.begin() + pos : children_.end(), std::move(child));
}

void TItemXML::AddStr(const char* name, const char* value, bool attribute, int pos, bool withEmpty) {
    if (withEmpty || (value && *value)) Nuevo(name, attribute, pos).Value = value;
}

void TItemXML::AddStr(const char* name, const CDString& value, bool attribute, int pos, bool withEmpty) {
    if (withEmpty || value.strlen() > 0) Nuevo(name, attribute, pos).Value = value;
}

void TItemXML::AddInt(const char* name, int value, bool attribute, int pos) {
    Nuevo(name, attribute, pos).Value << value;
}

void TItemXML::AddIntHex(const char* name, unsigned value, bool attribute, int pos) {
    Nuevo(name, attribute, pos).Value.Dsprintf("%X", value);
}

void TItemXML::AddFloat(const char* name, float value, int decimals, bool attribute) {
    char text[400];
    auto end =
        std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, std::clamp(decimals, 0, 60))
            .ptr;
    Nuevo(name, attribute, -1).Value.Anyade(text, static_cast<int>(end - text));
}

void TItemXML::AddTempsX(const char* name, const TTempsUTC& value, bool attribute) {
    Nuevo(name, attribute, -1).Value = Set_Temps_GPX(value);
}

bool TItemXML::GetValorTempsX(const char* name, TTempsUTC& value) const {
    return Lee_Temps_GPX((*this)[name], value);
}
