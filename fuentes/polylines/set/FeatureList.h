#pragma once
#include <memory>
#include <set>
#include <span>
#include <vector>

#include "geo/index/BoxIndex.h"
#include "polylines/feature/TPolilineaCoords.h"

// What a file that stays open has to be told: the features that came or changed, and the numbers in the file
// of those that left. It isn't told while a command is at work: see OneWrite.
struct FeatureNews {
    std::vector<TPolilineaCoords*> came;
    std::set<TPolilineaCoords*> changed;
    std::vector<int> left;
    int commands = 0;  // at work

    bool Any() const { return !came.empty() || !changed.empty() || !left.empty(); }
};

// While one lives, what happens to the features of a set waits; then its file is told all at once.
class OneWrite {
public:
    explicit OneWrite(TCjtoPolilineasCoords& set);
    OneWrite(const OneWrite&) = delete;
    ~OneWrite();

private:
    TCjtoPolilineasCoords& set_;
    const std::shared_ptr<FeatureNews> news_;
};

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
    // Kept for a set that follows an open file; there, `id_origen` is the file's and no copy changes it.
    // Emptying the list is no news.
    std::shared_ptr<FeatureNews> news;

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
    // A feature that comes back finds its place among the others by the rank that it had. Ranks grow with the
    // places, and stay with them when others change theirs.
    using Ranked = std::pair<TPolilineaCoords*, int64_t>;
    static int64_t RankOf(const TPolilineaCoords& feature) { return feature.order_; }
    void PutBack(std::span<const Ranked> features);

    // Those whose rectangles touch the box, in list order.
    std::vector<TPolilineaCoords*> Touching(const TRectCoordi& box);
    TRectCoordi Extent();  // of all
    void PrepareEdits();   // Extent will be asked after each one
    void DropIndex();      // before most features change
    void RectChanged(TPolilineaCoords& feature, const TRectCoordi& former);

private:
    void BuildIndex();
    void Release(TPolilineaCoords& feature);
    std::vector<int64_t> Ranks() const;
    void SetRanks(std::span<const int64_t> ranks);

    BoxIndex index_;
    bool indexed_ = false;
    int64_t nextOrder_ = 0;
};
