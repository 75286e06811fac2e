#include "polylines/set/TUndoEditLineas.h"

#include "formats/dbf/TDatosShapeDBF.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

constexpr size_t MostSteps = 20;

// All that there is to a feature.
struct Snapshot {
    TPolilineaCoords feature;
    std::optional<std::string> row;

    explicit Snapshot(const TPolilineaCoords& original) : feature(original) {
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

// A feature's number stays its own for good, as neither its address nor its position do.
TPolilineaCoords* FeatureIn(const TCjtoPolilineasCoords& set, TNumeroElem number) {
    auto* feature = static_cast<TPolilineaCoords*>(Elemento_Numerado(number));
    return feature && feature->OwnerSet() == &set ? feature : nullptr;
}

}  // namespace

struct TUndoEditLineas::TUnUndoEditLineas {
    TNumeroElem linea;
    std::unique_ptr<Snapshot> copia;
    bool borrada, anyadida, encadenada;
    int sel_punto;
    TNumeroElem sel_linea;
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
    Verifica_Lineas(set);
    rehacer.clear();
    pasos.push_back(std::make_unique<TUnUndoEditLineas>(
        TUnUndoEditLineas{Numero_Elemento(&feature), std::make_unique<Snapshot>(feature), deleted, added,
                          chained && !pasos.empty(), set.punto_ini_sel, Numero_Elemento(set.Selected())}));
    while (pasos.size() > MostSteps) {
        const auto nextEdit =
            std::find_if(pasos.begin() + 1, pasos.end(), [](const auto& step) { return !step->encadenada; });
        if (nextEdit == pasos.end()) break;
        pasos.erase(pasos.begin(), nextEdit);
    }
}

// The feature is a new one, and all steps that named the old one name this.
void TUndoEditLineas::Restore(TCjtoPolilineasCoords& set, TUnUndoEditLineas& step) {
    TPolilineaCoords& feature = set[set.Anyade(*new TPolilineaCoords(step.copia->feature))];
    step.copia->WriteTo(feature);
    const TNumeroElem former = step.linea, now = Numero_Elemento(&feature);
    for (Steps* steps : {&pasos, &rehacer})
        for (const auto& other : *steps)
            for (TNumeroElem* number : {&other->linea, &other->sel_linea})
                if (*number == former) *number = now;
}

void TUndoEditLineas::Apply(TCjtoPolilineasCoords& set, TUnUndoEditLineas& step, bool undoing) {
    const TNumeroElem selected = Numero_Elemento(set.Selected());
    const int selectedVertex = set.punto_ini_sel;
    TPolilineaCoords* feature = FeatureIn(set, step.linea);
    // it was to go, but stayed: a joined polygon
    if (undoing && step.borrada && feature) step.borrada = false;

    if (undoing ? step.borrada : step.anyadida) {
        if (!feature) Restore(set, step);
    } else if (feature) {
        const std::unique_ptr<Snapshot> former =
            std::exchange(step.copia, std::make_unique<Snapshot>(*feature));
        if (step.borrada || step.anyadida)
            set.Elimina(set.lineas.Busca_Numero(feature));
        else
            former->WriteTo(*feature);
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
    return true;
}
