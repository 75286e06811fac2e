#pragma once
#include <span>
#include <vector>

#include "geo/index/BoxIndex.h"
#include "polylines/feature/TPolilineaCoords.h"

// The features of a set in painting order, which it owns, and the index of their rectangles.
//
// It is used like a VectorP. The index is made by the first search, and from then on follows every change of
// the list and every Crea_Rects of a feature, in logarithmic time.
class FeatureList : private VectorP<TPolilineaCoords> {
public:
    explicit FeatureList(TCjtoPolilineasCoords& owner) : VectorP(0, 16), set(owner) {}
    FeatureList(const FeatureList&) = delete;
    ~FeatureList();

    TCjtoPolilineasCoords& set;

    using VectorP::begin, VectorP::end, VectorP::Existe, VectorP::Num_Maximo, VectorP::Numero;
    using VectorP::operator[];

    int Anyade(TPolilineaCoords* feature);  // at the end; its parent and table row are the caller's business
    int Anyade(TPolilineaCoords& feature) { return Anyade(&feature); }
    int Busca_Numero(const TPolilineaCoords* feature) const;  // -1: absent. It must be alive

    void Elimina(int i) { delete Eliminado_Objeto(i); }
    TPolilineaCoords* Eliminado_Objeto(int i);  // the caller's from now on
    void Elimina_sinDesp(int i);                // leaves the slot empty until Compacta
    void Compacta(bool = true) { VectorP::Compacta(false); }
    void Vacia(bool deleting = true);

    void Desplaza(int from, int to);
    void Reorder(std::span<const int> positions);  // the old position of each; all features, each once

    // Those whose rectangles touch the box, in list order.
    std::vector<TPolilineaCoords*> Touching(const TRectCoordi& box);
    TRectCoordi Extent();  // of all
    void PrepareEdits();   // Extent will be asked after each one
    void DropIndex();      // before most features change
    void RectChanged(TPolilineaCoords& feature, const TRectCoordi& former);

private:
    void BuildIndex();
    void Release(TPolilineaCoords& feature);
    void Renumber();

    BoxIndex index_;
    bool indexed_ = false;
    int64_t nextOrder_ = 0;
};
