/*
 * Keeps the features of a set in painting order, finds those that touch a box, and gathers what an
 * open file has to be told. A feature carries a pointer to its list and a rank that grows along
 * it, so its position is found by halving and hits of the index can be sorted back into list
 * order. A search of a long enough list builds the index, which additions, releases and new
 * rectangles then amend; a change that it can't follow drops it until it is built again.
 */
#include "polylines/set/FeatureList.h"

#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

constexpr int kFewestIndexed = 64;  // fewer are simply walked

IndexBox BoxOf(const TRectCoordi& r) { return {double(r.w), double(r.s), double(r.e), double(r.n)}; }
BoxIndex::Id IdOf(const TPolilineaCoords& feature) { return reinterpret_cast<BoxIndex::Id>(&feature); }
TPolilineaCoords* FeatureOf(BoxIndex::Id id) { return reinterpret_cast<TPolilineaCoords*>(id); }

void Grow(TRectCoordi& all, const TRectCoordi& r) {
    if (!r.Lleno()) return;
    all = all.Lleno() ? TRectCoordi(std::min(all.w, r.w), std::min(all.s, r.s), std::max(all.e, r.e),
                                    std::max(all.n, r.n))
                      : r;
}

// A reader may have left it unmade.
const TRectCoordi& RectOf(TPolilineaCoords& feature) {
    if (!feature.rect.Lleno()) feature.Crea_Rects();
    return feature.rect;
}

}  // namespace

OneWrite::OneWrite(TCjtoPolilineasCoords& set) : set_(set), news_(set.lineas.news) {
    if (news_) news_->commands++;
}

// When these are nested, the inner one just counts down and the outermost tells the file. The set
// may follow other news by now, and then nothing is told.
OneWrite::~OneWrite() {
    if (news_ && --news_->commands == 0 && news_ == set_.lineas.news && news_->Any()) set_.FeatureChanged();
}

FeatureList::~FeatureList() {
    for (TPolilineaCoords& feature : *this) feature.padre = nullptr;
}

int FeatureList::Anyade(TPolilineaCoords* feature) {
    const int position = VectorP::Anyade(feature);
    if (indexed_ && RectOf(*feature).Lleno()) index_.Insert(BoxOf(feature->rect), IdOf(*feature));
    feature->list_ = this;
    // A removal doesn't lower the counter, so a newcomer ranks above those present, and the rank
    // of a removed feature stays free for PutBack.
    feature->order_ = nextOrder_++;
    if (news) {
        feature->id_origen = -1;  // it may have come from another file
        news->came.push_back(feature);
    }
    return position;
}

int FeatureList::Busca_Numero(const TPolilineaCoords* feature) const {
    if (!feature || feature->list_ != this) return -1;
    // Ranks start at 0, differ and ascend, so in a list without gaps no position exceeds the rank:
    // after two earlier features have gone, rank 5 lies at 3. When nothing has gone the first
    // guess hits.
    int low = 0, high = int(std::min<int64_t>(feature->order_, Numero() - 1));
    if (Existe(high) && &(*this)[high] == feature) return high;
    while (low <= high) {
        const int middle = low + (high - low) / 2;
        // An empty slot has no rank to compare, so the next filled one up to `high` stands for it.
        // If there is none, the search goes on below.
        int filled = middle;
        while (filled <= high && !Existe(filled)) filled++;
        if (filled <= high && &(*this)[filled] == feature) return filled;
        if (filled <= high && (*this)[filled].order_ < feature->order_)
            low = filled + 1;
        else
            high = middle - 1;
    }
    return -1;
}

void FeatureList::Release(TPolilineaCoords& feature) {
    // The entry is found by the box it went in with. A feature that has vertices but no rectangle
    // may still have an entry under a former one, so the index goes.
    if (indexed_ && !(feature.rect.Lleno() ? index_.Remove(BoxOf(feature.rect), IdOf(feature))
                                           : !feature.puntos.Numero()))
        DropIndex();
    feature.list_ = nullptr;
    if (!news) return;
    news->changed.erase(&feature);
    // A number above 0 is known to the file, which must hear that it left. Without one, a feature
    // that came and went between two tellings leaves no trace.
    if (feature.id_origen > 0)
        news->left.push_back(std::exchange(feature.id_origen, -1));
    else
        std::erase(news->came, &feature);
}

TPolilineaCoords* FeatureList::Eliminado_Objeto(int i) {
    if (Existe(i)) Release((*this)[i]);
    return VectorP::Eliminado_Objeto(i);
}

void FeatureList::Elimina_sinDesp(int i) {
    if (Existe(i)) Release((*this)[i]);
    VectorP::Elimina_sinDesp(i);
}

void FeatureList::Vacia(bool deleting) {
    DropIndex();
    // These point to features that are about to go, while `left` holds plain numbers and can stay.
    if (news) news->came.clear(), news->changed.clear();
    for (TPolilineaCoords& feature : *this) feature.list_ = nullptr;
    VectorP::Vacia(deleting);
    nextOrder_ = 0;
}

std::vector<int64_t> FeatureList::Ranks() const {
    std::vector<int64_t> ranks;
    for (const TPolilineaCoords& feature : *this) ranks.push_back(feature.order_);
    return ranks;
}

void FeatureList::SetRanks(std::span<const int64_t> ranks) {
    for (size_t i = 0; TPolilineaCoords & feature : *this) feature.order_ = ranks[i++];
}

void FeatureList::Desplaza(int from, int to) {
    // Ranks belong to the places here, not to the features: with A, B, C ranked 0, 1, 2, moving A
    // to the end gives B 0, C 1, A 2.
    const std::vector<int64_t> ranks = Ranks();
    VectorP::Desplaza(from, to);
    SetRanks(ranks);
}

void FeatureList::Reorder(std::span<const int> positions) {
    const std::vector<int64_t> ranks = Ranks();
    VectorP<TPolilineaCoords> ordered(int(positions.size()), 16);
    for (const int position : positions) ordered.Anyade((*this)[position]);
    VectorP::Vacia(false);
    VectorP::Swap(ordered);
    SetRanks(ranks);
}

void FeatureList::PutBack(std::span<const Ranked> features) {
    // The features are in the list already, usually at its end: B, back with rank 1, is sorted
    // between A with 0 and C with 2. The index holds pointers, not positions, so it needs no
    // change.
    for (const auto& [feature, rank] : features) feature->order_ = rank;
    std::vector<TPolilineaCoords*> all;
    for (TPolilineaCoords& feature : *this) all.push_back(&feature);
    std::ranges::sort(all, {}, &TPolilineaCoords::order_);
    VectorP::Vacia(false);
    for (TPolilineaCoords* feature : all) VectorP::Anyade(feature);
}

void FeatureList::DropIndex() {
    indexed_ = false;
    index_.Clear();
}

void FeatureList::BuildIndex() {
    if (indexed_) return;
    std::vector<BoxIndex::Entry> entries;
    entries.reserve(Numero());
    for (TPolilineaCoords& feature : *this)
        if (RectOf(feature).Lleno()) entries.push_back({BoxOf(feature.rect), IdOf(feature)});
    index_.Build(entries);
    indexed_ = true;
}

void FeatureList::RectChanged(TPolilineaCoords& feature, const TRectCoordi& former) {
    const TRectCoordi& now = feature.rect;
    if (!indexed_ || (now.w == former.w && now.s == former.s && now.e == former.e && now.n == former.n))
        return;
    if (former.Lleno() && !index_.Remove(BoxOf(former), IdOf(feature))) return DropIndex();
    if (now.Lleno()) index_.Insert(BoxOf(now), IdOf(feature));
}

std::vector<TPolilineaCoords*> FeatureList::Touching(const TRectCoordi& box) {
    std::vector<TPolilineaCoords*> found;
    if (Numero() >= kFewestIndexed) {
        BuildIndex();
        // With 1600 features the limit is 64 + 100, so the 164th hit stops the search and the list
        // is walked instead.
        const size_t many = kFewestIndexed + Numero() / 16;  // from here on, walking is quicker than sorting
        const bool few = index_.ForEachTouching(BoxOf(box), [&](BoxIndex::Id id) {
            if (FeatureOf(id)->rect.Rect_Contacto(box)) found.push_back(FeatureOf(id));
            return found.size() < many;
        });
        if (few) {
            std::ranges::sort(found, {}, [](const TPolilineaCoords* feature) { return feature->order_; });
            return found;
        }
        found.clear();
    }
    for (TPolilineaCoords& feature : *this)
        if (RectOf(feature).Lleno() && feature.rect.Rect_Contacto(box)) found.push_back(&feature);
    return found;
}

TRectCoordi FeatureList::Extent() {
    TRectCoordi all;
    if (!indexed_) {
        for (TPolilineaCoords& feature : *this) Grow(all, RectOf(feature));
        return all;
    }
    // The index knows it within its rounding, and a feature at each side gives the exact place, or nearly.
    IndexBox b;
    if (!index_.Bounds(b)) return all;
    for (const IndexBox& side :
         {IndexBox{b.minX, b.minY, b.minX, b.maxY}, IndexBox{b.maxX, b.minY, b.maxX, b.maxY},
          IndexBox{b.minX, b.minY, b.maxX, b.minY}, IndexBox{b.minX, b.maxY, b.maxX, b.maxY}}) {
        // Each side is a box without width or height, and 64 features at most are looked at there,
        // however many touch it.
        int visited = 0;
        index_.ForEachTouching(side, [&](BoxIndex::Id id) {
            Grow(all, FeatureOf(id)->rect);
            return ++visited < kFewestIndexed;
        });
    }
    return all;
}

void FeatureList::PrepareEdits() {
    if (Numero() >= kFewestIndexed) BuildIndex();
}
