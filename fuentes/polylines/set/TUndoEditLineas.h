#pragma once
#include <deque>
#include <memory>

#include "elements/lifetime/RefElemento.h"

class TCjtoPolilineasCoords;
class TPolilineaCoords;

// Undo and redo of the line editor, for one set at a time: using another one forgets all. Main thread only.
//
// A feature comes back exactly as it was, with its table row; a deleted one at the end of the set. The oldest
// edits are forgotten beyond 20 steps, but the last one is always kept whole.
class TUndoEditLineas {
public:
    TUndoEditLineas();
    ~TUndoEditLineas();

    // Before the feature is changed or deleted, or after it was added. `chained`: one edit with the step
    // before.
    void Empila_Linea(TCjtoPolilineasCoords& set, TPolilineaCoords& feature, bool deleted, bool added,
                      bool chained);
    bool Undo(TCjtoPolilineasCoords& set);  // false: there was nothing
    bool Redo(TCjtoPolilineasCoords& set);
    void Verifica_Lineas(TCjtoPolilineasCoords& set);

    bool CanUndo() const { return !pasos.empty(); }
    bool CanRedo() const { return !rehacer.empty(); }

private:
    struct TUnUndoEditLineas;
    using Steps = std::deque<std::unique_ptr<TUnUndoEditLineas>>;  // the last one is next

    void Apply(TCjtoPolilineasCoords& set, TUnUndoEditLineas& step, bool undoing);
    void Restore(TCjtoPolilineasCoords& set, TUnUndoEditLineas& step);

    Steps pasos, rehacer;
    RefElemento conjunto;
};
