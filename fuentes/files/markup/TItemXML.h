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

    explicit TItemXML(const char* name = "");
    ~TItemXML();
    TItemXML(TItemXML&&) noexcept;
    TItemXML& operator=(TItemXML&&) noexcept;

    void Vacia();  // name, text and children
    void Swap(TItemXML& other);
    void CloneTo(TItemXML& copy) const;
    long long MemoriaUsada() const;  // bytes, with all below

    int Numero() const { return static_cast<int>(children_.size()); }
    bool Existe(int i) const { return i >= 0 && i < Numero(); }
    TItemXML& operator[](int i);  // throws TXErrorVectoresDG outside the children
    const TItemXML& operator[](int i) const;
    TItemXML* at(int i);  // null outside the children
    const TItemXML* at(int i) const;
    int CuentaItems(const char* name) const;

    const char* operator[](const char* name) const;  // text of the first direct child of that name, or ""
    TItemXML* Busca_Item(const char* name);  // itself, else the first below, depth first; null when none
    const TItemXML* Busca_Item(const char* name) const;

    TItemXML* NewItem(const char* name);  // at the end
    void AddItem(TItemXML* nowItsOwn);    // takes it over; null adds nothing
    void Elimina(int i);

    // Children with a value; pos -1 is the end.
    void AddStr(const char* name, const char* value, bool attribute = false, int pos = -1,
                bool withEmpty = true);
    void AddStr(const char* name, const CDString& value, bool attribute = false, int pos = -1,
                bool withEmpty = true);
    void AddInt(const char* name, int value, bool attribute = false, int pos = -1);
    void AddIntHex(const char* name, unsigned value, bool attribute = false, int pos = -1);  // capitals
    void AddFloat(const char* name, float value, int decimals, bool attribute = false);
    // 2024-03-05T08:05:09Z
    void AddTempsX(const char* name, const TTempsUTC& value, bool attribute = false);
    bool GetValorTempsX(const char* name, TTempsUTC& value) const;

private:
    friend class XmlReader;
    TItemXML& Nuevo(const char* name, bool attribute, int pos);

    std::vector<std::unique_ptr<TItemXML>> children_;
};

TItemXML* Busca_Item(TItemXML* item, const char* name);  // item may be null
