/*
 * Keeps edits as steps that hold a former state, and undoes a step by exchanging that state with
 * the present one, so that the same step then serves to redo it. Push puts steps on pasos; Undo
 * moves them to rehacer and Redo moves them back, each passing through Apply. The steps of one
 * edit are chained and travel together. Deleted features that return wait in returned_ until
 * PutBack hands them to the set with their ranks.
 */
#include "polylines/set/TUndoEditLineas.h"

#include "files/io/TFicheroZKVdatos.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "polylines/set/ReturningFeature.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

constexpr int kMostEdits = 20;

// All that there is to a feature.
struct Snapshot {
    TPolilineaCoords feature;
    std::optional<std::string> row;
    int64_t rank;  // among the others

    explicit Snapshot(const TPolilineaCoords& original)
        : feature(original), rank(FeatureList::RankOf(original)) {
        if (const TDatosShapeDBF* view = original.datos_dbf.get(); view && view->parser)
            row = view->parser->RawRow(view->record);
    }

    void WriteTo(TPolilineaCoords& target) const {
        // CopyExactly would replace the layer reference too, and the layer in which the target is
        // counted would no longer be known.
        const LayerRef counted = target.capa;
        target.CopyExactly(feature);
        target.capa = counted;  // the set binds it anew, and moves the count
        // The row goes in before TeModifique, or the file could get the former shape with the
        // later row.
        if (const TDatosShapeDBF* view = target.datos_dbf.get(); row && view && view->parser)
            view->parser->SetRawRow(view->record, *row);
        target.TeModifique();  // which may write shape and row into the file
    }
};

// The lists of layers and of levels. Former steps of undo know each layer by its number.
class LayerLists {
public:
    explicit LayerLists(const TCjtoPolilineasCoords& set) {
        layers_ = set.capas, levels_ = set.niveles;
        set.capas.ForEachLayer([this](TCapaPolilineas& layer) {
            if (HasNumber(&layer)) numbers_.emplace_back(layer.idcapa, NumberOfElement(&layer));
        });
    }
    LayerLists(const LayerLists&) = delete;

    // They are what files keep of them.
    bool operator==(const LayerLists& other) const { return Bytes() == other.Bytes(); }
    void ChangePlacesWith(TCjtoPolilineasCoords& set) {
        const LayerLists present(set);
        set.capas = layers_, set.niveles = levels_;
        set.capas.LoadIcons();
        const auto layers = set.capas.ById();
        const auto pass = [&](const auto& numbers) {
            for (const auto& [id, number] : numbers)
                if (const auto layer = layers.find(id); layer != layers.end())
                    PassNumber(number, *layer->second);
        };
        // The kept numbers go second, so they are the last to be passed to a layer that both lists
        // name.
        pass(present.numbers_), pass(numbers_);
        layers_ = present.layers_, levels_ = present.levels_;
        numbers_ = present.numbers_;
        set.TeModifique();
    }

private:
    // numbers_ stays out of the bytes, so lists that differ in the numbers of their layers alone
    // count as equal.
    std::string Bytes() const {
        TFicheroZKVdatos memory(TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary);
        for (const TCapasPolilineas* list : {static_cast<const TCapasPolilineas*>(&layers_), &levels_})
            const_cast<TCapasPolilineas*>(list)->GuardaL(memory, 0, 0);
        int size = 0;
        const FileBuffer bytes = memory.Cierra_Retornando_Ptr(size);
        return bytes ? std::string(reinterpret_cast<const char*>(bytes.get()), size_t(size)) : std::string();
    }

    TCapasPolilineasMain layers_;
    TCapasPolilineas levels_{nullptr, true};
    std::vector<std::pair<int, ElementNumber>> numbers_;  // by the ids of the layers
};

// All that the commands on a whole set change of a feature.
bool SameAs(const TPolilineaCoords& a, const TPolilineaCoords& b) {
    // Line and font attributes count by their presence alone. Vertices are gone through only if
    // all of this agrees.
    const auto all = [](const TPolilineaCoords& f) {
        return std::tuple(f.capa_id, f.nombre.View(), f.puntos.Numero(), f.attr_lines != nullptr,
                          f.attr_font != nullptr);
    };
    return all(a) == all(b) && std::ranges::equal(a.Vertices(), b.Vertices());
}

// A feature's number stays its own for good, as neither its address nor its position do.
TPolilineaCoords* FeatureIn(const TCjtoPolilineasCoords& set, ElementNumber number) {
    auto* feature = static_cast<TPolilineaCoords*>(NumberedElement(number));
    return feature && feature->OwnerSet() == &set ? feature : nullptr;
}

}  // namespace

// Apply tests the kind of a step in this order: capas, orden, place, and last a feature with its
// copia. With neither borrada nor anyadida that feature was changed.
struct TUndoEditLineas::TUnUndoEditLineas {
    ElementNumber linea = 0;
    std::unique_ptr<Snapshot> copia = {};
    int place = -1;  // only its place has changed
    // In the place of a feature: the layers, or where each feature stands that had the place before.
    std::unique_ptr<LayerLists> capas = {};
    std::vector<int> orden = {};
    bool borrada = false, anyadida = false, encadenada = false;
    int sel_punto = -1;
    ElementNumber sel_linea = 0;
    int edit = 0;
};

TUndoEditLineas::TUndoEditLineas() = default;
TUndoEditLineas::~TUndoEditLineas() = default;

void TUndoEditLineas::Verifica_Lineas(TCjtoPolilineasCoords& set) {
    if (conjunto == &set) return;
    pasos.clear();
    rehacer.clear();
    conjunto = &set;
}

void TUndoEditLineas::Empila_Linea(TCjtoPolilineasCoords& set, TPolilineaCoords& feature, bool deleted,
                                   bool added, bool chained) {
    Push(set, {.linea = NumberOfElement(&feature),
               .copia = std::make_unique<Snapshot>(feature),
               .borrada = deleted,
               .anyadida = added,
               .encadenada = chained});
}

void TUndoEditLineas::KeepChanges(TCjtoPolilineasCoords& set, const std::function<void()>& change) {
    struct Before {
        TPolilineaCoords* feature;
        ElementNumber number;
        std::unique_ptr<Snapshot> copy;
    };
    const OneWrite together(set);
    auto layers = std::make_unique<LayerLists>(set);
    std::vector<Before> before;
    // The number is read now, for a deleted feature can't be asked later. 0 means that it had
    // none; Restore then fills it in.
    for (TPolilineaCoords& f : set.lineas)
        before.push_back({&f, HasNumber(&f) ? NumberOfElement(&f) : 0, std::make_unique<Snapshot>(f)});
    change();

    bool chained = false;
    const auto push = [&](TUnUndoEditLineas step) {
        step.encadenada = std::exchange(chained, true);
        Push(set, std::move(step));
    };
    if (!(*layers == LayerLists(set))) push({.capas = std::move(layers)});
    std::unordered_map<const TPolilineaCoords*, int> places;
    for (const TPolilineaCoords& feature : set.lineas) places.emplace(&feature, int(places.size()));
    std::vector<int> order;
    for (Before& was : before) {
        // The old pointer is only a key until it is found among the present features, as there may
        // be nothing behind it any more. An added feature could get the address of a deleted one
        // and pass for it, so the change must add none.
        const auto place = places.find(was.feature);
        if (place == places.end()) {
            push({.linea = was.number, .copia = std::move(was.copy), .borrada = true});
            continue;
        }
        order.push_back(place->second);
        if (SameAs(*was.feature, was.copy->feature)) continue;
        push({.linea = NumberOfElement(was.feature), .copia = std::move(was.copy)});
        if (set.lineas.news && was.feature->id_origen > 0) set.lineas.news->changed.insert(was.feature);
    }
    // Survivors that kept their order need no step: of four features with the second deleted,
    // order is 0, 1, 2. The step comes last, so undo takes it first, while the deleted ones are
    // still out and its size fits the set.
    if (!std::ranges::is_sorted(order)) push({.orden = std::move(order)});
}

void TUndoEditLineas::KeepLayers(TCjtoPolilineasCoords& set, const std::function<void()>& change) {
    auto layers = std::make_unique<LayerLists>(set);
    change();
    if (!(*layers == LayerLists(set))) Push(set, {.capas = std::move(layers)});
}

void TUndoEditLineas::KeepPlace(TCjtoPolilineasCoords& set, TPolilineaCoords& feature) {
    Push(set, {.linea = NumberOfElement(&feature), .place = set.lineas.Busca_Numero(&feature)});
}

void TUndoEditLineas::Push(TCjtoPolilineasCoords& set, TUnUndoEditLineas step) {
    Verifica_Lineas(set);
    rehacer.clear();
    // With nothing before it a step can't be chained: it would get 0 from LastEdit instead of a
    // number of its own.
    step.encadenada = step.encadenada && !pasos.empty();
    step.sel_punto = set.punto_ini_sel;
    step.sel_linea = NumberOfElement(set.Selected());
    // Numbers aren't used again after an undo. When edit 21 is pushed, 21 - 20 = 1, so edit 1
    // goes, with its whole chain because the steps share the number.
    step.edit = step.encadenada ? LastEdit() : ++edits_;
    pasos.push_back(std::make_unique<TUnUndoEditLineas>(std::move(step)));
    while (pasos.front()->edit <= edits_ - kMostEdits) pasos.pop_front();
}

int TUndoEditLineas::LastEdit() const { return pasos.empty() ? 0 : pasos.back()->edit; }

bool TUndoEditLineas::Holds(int edit) const {
    return std::ranges::any_of(pasos, [=](const auto& step) { return step->edit == edit; });
}

// Drops later steps without applying them. LastEdit gives 0 for an empty list, which ends the loop
// if edit is 0 or more.
void TUndoEditLineas::CancelBehind(int edit) {
    while (LastEdit() > edit) pasos.pop_back();
}

// The feature is a new one, and takes the number of the old one, by which all steps know it.
void TUndoEditLineas::Restore(TCjtoPolilineasCoords& set, TUnUndoEditLineas& step) {
    TPolilineaCoords& feature = set[set.Anyade(*new TPolilineaCoords(step.copia->feature))];
    if (set.lineas.news) feature.id_origen = ReturningFeature::OriginOf(step.copia->feature.id_origen);
    // A step that had no number takes that of the new feature, so that a redo finds what it has to
    // delete.
    step.linea ? PassNumber(step.linea, feature) : void(step.linea = NumberOfElement(&feature));
    step.copia->WriteTo(feature);
    returned_.emplace_back(&feature, step.copia->rank);
}

void TUndoEditLineas::PutBack(TCjtoPolilineasCoords& set) {
    if (!returned_.empty()) set.PutBack(std::exchange(returned_, {}));
}

void TUndoEditLineas::Apply(TCjtoPolilineasCoords& set, TUnUndoEditLineas& step, bool undoing) {
    if (step.capas) return step.capas->ChangePlacesWith(set);
    if (!step.orden.empty()) {
        if (std::ssize(step.orden) != set.Numero()) return;
        std::vector<int> back(step.orden.size());
        // back is the inverse: orden 2, 0, 1 gives back[2] = 0, back[0] = 1, back[1] = 2, so 1, 2,
        // 0, with which the next Apply goes the other way.
        for (int place = 0; const int now : step.orden) back[now] = place++;
        set.ResetEditing();
        set.lineas.Reorder(step.orden);
        set.AlignRows();
        step.orden = std::move(back);
        return;
    }
    const ElementNumber selected = NumberOfElement(set.Selected());
    const int selectedVertex = set.punto_ini_sel;
    TPolilineaCoords* feature = FeatureIn(set, step.linea);
    if (step.place >= 0) {
        if (!feature) return;
        const int from = set.lineas.Busca_Numero(feature);
        return set.MoveFeature(from, std::min(std::exchange(step.place, from), set.Numero() - 1));
    }
    // it was to go, but stayed: a joined polygon
    if (undoing && step.borrada && feature) step.borrada = false;

    // True where the feature must exist afterwards: on undoing a deletion or redoing an addition.
    // Otherwise it is deleted or gets its other content.
    if (undoing ? step.borrada : step.anyadida) {
        if (!feature) Restore(set, step);
    } else if (feature) {
        // Copied anew even before a deletion, so that the feature later returns with its latest
        // content and rank.
        const std::unique_ptr<Snapshot> former =
            std::exchange(step.copia, std::make_unique<Snapshot>(*feature));
        if (step.borrada || step.anyadida) {
            // returned_ holds plain pointers, and the feature about to go could be among them.
            PutBack(set);
            set.Elimina(set.lineas.Busca_Numero(feature));
        } else {
            former->WriteTo(*feature);
        }
    }

    set.ResetEditing();
    set.linea_sel = set.lineas.Busca_Numero(FeatureIn(set, std::exchange(step.sel_linea, selected)));
    const int vertex = std::exchange(step.sel_punto, selectedVertex);
    if (set.Selected()) set.punto_ini_sel = vertex;
}

bool TUndoEditLineas::Undo(TCjtoPolilineasCoords& set) {
    Verifica_Lineas(set);
    if (pasos.empty()) return false;
    const OneWrite together(set);
    // encadenada ties a step to the one before it, so undo goes on while the step just undone has
    // it: of A, B chained and C chained it takes C, B, A and stops.
    do {
        rehacer.push_back(std::move(pasos.back()));
        pasos.pop_back();
        Apply(set, *rehacer.back(), true);
    } while (rehacer.back()->encadenada && !pasos.empty());
    // Done once the whole edit is back, so that features deleted together are placed by rank in
    // one go.
    PutBack(set);
    return true;
}

bool TUndoEditLineas::Redo(TCjtoPolilineasCoords& set) {
    Verifica_Lineas(set);
    if (rehacer.empty()) return false;
    const OneWrite together(set);
    // Here the next step is asked, not the one just done: after A follow B and C, and the first
    // step of another edit ends the loop.
    do {
        pasos.push_back(std::move(rehacer.back()));
        rehacer.pop_back();
        Apply(set, *pasos.back(), false);
    } while (!rehacer.empty() && rehacer.back()->encadenada);
    PutBack(set);
    return true;
}
