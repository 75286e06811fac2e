#include "polylines/set/TUndoEditLineas.h"

#include "formats/dbf/TDatosShapeDBF.h"
#include "formats/dbf/TShapesDBFParser.h"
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
        const LayerRef counted = target.capa;
        target.CopyExactly(feature);
        target.capa = counted;  // the set binds it anew, and moves the count
        if (const TDatosShapeDBF* view = target.datos_dbf.get(); row && view && view->parser)
            view->parser->SetRawRow(view->record, *row);
        target.TeModifique();  // which may write shape and row into the file
    }
};

// A layer with its sublayers, and its place.
struct DeletedLayer {
    TCapaPolilineas layer;
    int above = kNoLayer, index = 0;

    static constexpr int kNoLayer = INT_MIN;

    explicit DeletedLayer(const TCapaPolilineas& original) : layer(original) {
        if (const TCapaPolilineas* parent = original.GetCapaMadre()) above = parent->idcapa;
        if (const auto* list = dynamic_cast<const TCapasPolilineas*>(original.padre))
            index = std::max(list->lista.Busca_Numero(&original), 0);
    }
    TCapasPolilineas& All(TCjtoPolilineasCoords& set) const {
        return layer.es_clase ? set.niveles : static_cast<TCapasPolilineas&>(set.capas);
    }
    void ComeBack(TCjtoPolilineasCoords& set) const {
        TCapaPolilineas* const parent = above == kNoLayer ? nullptr : All(set).Busca(above);
        TCapasPolilineas& list = parent ? parent->Sublayers() : All(set);
        list.AddLayer(layer.idcapa) = layer;
        const int last = list.lista.Numero() - 1;
        if (index < last) list.lista.Anyade(list.lista.Elimina_sinDelete(last), index);
        set.TeModifique();
    }
    void Go(TCjtoPolilineasCoords& set) const { set.Elimina_Capa(All(set).Busca(layer.idcapa), false); }
};

// A feature's number stays its own for good, as neither its address nor its position do.
TPolilineaCoords* FeatureIn(const TCjtoPolilineasCoords& set, ElementNumber number) {
    auto* feature = static_cast<TPolilineaCoords*>(NumberedElement(number));
    return feature && feature->OwnerSet() == &set ? feature : nullptr;
}

}  // namespace

struct TUndoEditLineas::TUnUndoEditLineas {
    ElementNumber linea = 0;
    std::unique_ptr<Snapshot> copia = {};
    std::unique_ptr<DeletedLayer> capa = {};  // in the place of a feature
    int lugar = -1;                           // only its place has changed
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

void TUndoEditLineas::Empila_Capa(TCjtoPolilineasCoords& set, const TCapaPolilineas& layer, bool chained) {
    Push(set, {.capa = std::make_unique<DeletedLayer>(layer), .encadenada = chained});
}

void TUndoEditLineas::Empila_Lugar(TCjtoPolilineasCoords& set, TPolilineaCoords& feature) {
    Push(set, {.linea = NumberOfElement(&feature), .lugar = set.lineas.Busca_Numero(&feature)});
}

void TUndoEditLineas::Push(TCjtoPolilineasCoords& set, TUnUndoEditLineas step) {
    Verifica_Lineas(set);
    rehacer.clear();
    step.encadenada = step.encadenada && !pasos.empty();
    step.sel_punto = set.punto_ini_sel;
    step.sel_linea = NumberOfElement(set.Selected());
    step.edit = step.encadenada ? LastEdit() : ++edits_;
    pasos.push_back(std::make_unique<TUnUndoEditLineas>(std::move(step)));
    while (pasos.front()->edit <= edits_ - kMostEdits) pasos.pop_front();
}

int TUndoEditLineas::LastEdit() const { return pasos.empty() ? 0 : pasos.back()->edit; }

bool TUndoEditLineas::Holds(int edit) const {
    return std::ranges::any_of(pasos, [=](const auto& step) { return step->edit == edit; });
}

void TUndoEditLineas::CancelBehind(int edit) {
    while (LastEdit() > edit) pasos.pop_back();
}

// The feature is a new one, and takes the number of the old one, by which all steps know it.
void TUndoEditLineas::Restore(TCjtoPolilineasCoords& set, TUnUndoEditLineas& step) {
    TPolilineaCoords& feature = set[set.Anyade(*new TPolilineaCoords(step.copia->feature))];
    PassNumber(step.linea, feature);
    step.copia->WriteTo(feature);
    returned_.emplace_back(&feature, step.copia->rank);
}

void TUndoEditLineas::PutBack(TCjtoPolilineasCoords& set) {
    if (!returned_.empty()) set.PutBack(std::exchange(returned_, {}));
}

void TUndoEditLineas::Apply(TCjtoPolilineasCoords& set, TUnUndoEditLineas& step, bool undoing) {
    if (step.capa) return undoing ? step.capa->ComeBack(set) : step.capa->Go(set);
    const ElementNumber selected = NumberOfElement(set.Selected());
    const int selectedVertex = set.punto_ini_sel;
    TPolilineaCoords* feature = FeatureIn(set, step.linea);
    if (step.lugar >= 0) {
        if (!feature) return;
        const int from = set.lineas.Busca_Numero(feature);
        return set.MoveFeature(from, std::min(std::exchange(step.lugar, from), set.Numero() - 1));
    }
    // it was to go, but stayed: a joined polygon
    if (undoing && step.borrada && feature) step.borrada = false;

    if (undoing ? step.borrada : step.anyadida) {
        if (!feature) Restore(set, step);
    } else if (feature) {
        const std::unique_ptr<Snapshot> former =
            std::exchange(step.copia, std::make_unique<Snapshot>(*feature));
        if (step.borrada || step.anyadida) {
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
    do {
        rehacer.push_back(std::move(pasos.back()));
        pasos.pop_back();
        Apply(set, *rehacer.back(), true);
    } while (rehacer.back()->encadenada && !pasos.empty());
    PutBack(set);
    return true;
}

bool TUndoEditLineas::Redo(TCjtoPolilineasCoords& set) {
    Verifica_Lineas(set);
    if (rehacer.empty()) return false;
    do {
        pasos.push_back(std::move(rehacer.back()));
        rehacer.pop_back();
        Apply(set, *pasos.back(), false);
    } while (!rehacer.empty() && rehacer.back()->encadenada);
    PutBack(set);
    return true;
}
