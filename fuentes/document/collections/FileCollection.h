#pragma once
#include "document/collections/VectorPw.h"

class FileNameIndex;

// What the collections of tracks, routes and waypoint files share: a node that lists open files.
//
// It owns its files, but for the members of element sets: those it shows for as long as they are in their
// set, which stays their parent. Main thread only.
class FileCollection : public TElementoGPS {
public:
    void Vacia() override;  // the members of sets stay
    int Numero() const override { return files_.Numero(); }
    TElementoGPS* ElemN(int i) override { return files_.Existe(i) ? &files_.At(i) : nullptr; }
    bool TieneHijos() const override { return Numero() > 0; }
    int Indice_Subobjeto(const TElementoGPS* e) const override { return files_.Busca_Numero(e); }
    bool Desplaza_Orden_hijo(TElementoGPS* child, int step) override;
    bool Visible_Modificable() override { return true; }
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    bool Saca_Hijo(TElementoGPS& child) override;  // a member of a set leaves its set too
    void Destroying(TElementoGPS* e) override;
    int PuedeCopiarCortarPegarBorrar() override;     // paste only
    bool Incre_Extremos(TRectCoord& area) override;  // of the visible files
    void Cambia_Datums_Todo(int from, int to) override;
    size_t MemoriaUsada() override;

    bool Contains(const TElementoGPS* e) const { return files_.Contains(e); }  // as one of its files
    int PositionOfFile(const TStringNomFitx& name) const;                      // -1: none
    void ForEach(const std::function<void(TElementoGPS&)>& visit) const;

    // For the menus of nodes like this.
    static void AddRecentFiles(TVectorComandas& menu, const char* kindLetter);
    static bool WantsNoMenu(EFlagsContextMenuElemGPS flags);

protected:
    FileCollection(TTipoObjetoGPS kind, TElementoGPS* parent, OwnedOrShownList& files);
    ~FileCollection() override;

    bool MemoryField(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p);

private:
    OwnedOrShownList& files_;
    mutable std::unique_ptr<FileNameIndex> names_;  // made at the first search
};

bool IsMemberOfSet(const TElementoGPS& e);
bool IsShown(const TElementoGPS& file);  // it is visible, and so are the sets that it lies in

// A collection of one class: `for (TVolGPS& track : document.Tracks())`.
template <class T>
class CollectionOf : public FileCollection {
public:
    VectorPw<T> list;

    bool Existe(int i) const { return list.Existe(i); }
    T& operator[](int i) const { return list[i]; }
    auto begin() const { return list.begin(); }
    std::default_sentinel_t end() const { return {}; }

protected:
    CollectionOf(TTipoObjetoGPS kind, TElementoGPS* parent) : FileCollection(kind, parent, list) {}
    ~CollectionOf() override { list.Vacia(); }  // while the dying files can still tell this node
};
