#pragma once
#include "base/DString.h"
#include "base/TTemps.h"

#include <memory>
#include <vector>

// An XML element: its name, its text and its children, which it owns.
//
// Attributes count as children; they carry IsAttribute and no children of their own.
// Texts are UTF-8 when they come from a file. Copying is explicit: CloneTo.
class TItemXML {
public:
    DString Nombre, Value;
    bool IsAttribute = false;

    explicit TItemXML(const char* nombre = "");
    ~TItemXML();
    TItemXML(TItemXML&&) noexcept;
    TItemXML& operator=(TItemXML&&) noexcept;

    void Vacia();  // name, text and children
    void Swap(TItemXML& otro);
    void CloneTo(TItemXML& copia) const;
    long long MemoriaUsada() const;  // bytes, with all below

    int Numero() const { return static_cast<int>(children_.size()); }
    bool Existe(int i) const { return i >= 0 && i < Numero(); }
    TItemXML& operator[](int i);  // throws TXErrorVectoresDG outside the children
    const TItemXML& operator[](int i) const;
    TItemXML* at(int i);  // null outside the children
    const TItemXML* at(int i) const;
    int CuentaItems(const char* nombre) const;

    const char* operator[](const char* nombre) const;  // text of the first direct child of that name, or ""
    TItemXML* Busca_Item(const char* nombre);  // itself, else the first below, depth first; null when none
    const TItemXML* Busca_Item(const char* nombre) const;

    TItemXML* NewItem(const char* nombre);  // at the end
    void AddItem(TItemXML* nowItsOwn);      // takes it over; null adds nothing
    void Elimina(int i);

    // Children with a value; pos -1 is the end.
    void AddStr(const char* nombre, const char* valor, bool attribute = false, int pos = -1,
                bool withEmpty = true);
    void AddStr(const char* nombre, const CDString& valor, bool attribute = false, int pos = -1,
                bool withEmpty = true);
    void AddInt(const char* nombre, int valor, bool attribute = false, int pos = -1);
    void AddIntHex(const char* nombre, unsigned valor, bool attribute = false, int pos = -1);  // capitals
    void AddFloat(const char* nombre, float valor, int decimals, bool attribute = false);
    // 2024-03-05T08:05:09Z
    void AddTempsX(const char* nombre, const TTempsUTC& valor, bool attribute = false);
    bool GetValorTempsX(const char* nombre, TTempsUTC& valor) const;

private:
    friend class XmlReader;
    TItemXML& Nuevo(const char* nombre, bool attribute, int pos);

    std::vector<std::unique_ptr<TItemXML>> children_;
};

TItemXML* Busca_Item(TItemXML* item, const char* nombre);  // item may be null
