#pragma once
#include <deque>
#include <functional>
#include <memory>
#include <vector>

#include "elements/lifetime/RefElemento.h"

class TCjtoPolilineasCoords;
class TPolilineaCoords;

// Undo and redo of the line editor, for one set at a time: using another one forgets all. Main thread only.
//
// A feature comes back exactly as it was, with its table row; a deleted one at its place. The oldest
// edits are forgotten beyond 20. Each has a number, by which the document's undo asks for it.
class TUndoEditLineas {
public:
    TUndoEditLineas();
    ~TUndoEditLineas();

    // Before the feature is changed or deleted, or after it was added. `chained`: one edit with the step
    // before.
    void Empila_Linea(TCjtoPolilineasCoords& set, TPolilineaCoords& feature, bool deleted, bool added,
                      bool chained);
    // Makes the change, which may be one of all features and layers but adds no feature, and keeps as one
    // edit what it has changed. For commands on a whole map: all is copied first.
    void KeepChanges(TCjtoPolilineasCoords& set, const std::function<void()>& change);
    void KeepLayers(TCjtoPolilineasCoords& set,
                    const std::function<void()>& change);                   // what it does to them
    void KeepPlace(TCjtoPolilineasCoords& set, TPolilineaCoords& feature);  // before it gets another place
    bool Undo(TCjtoPolilineasCoords& set);                                  // false: there was nothing
    bool Redo(TCjtoPolilineasCoords& set);
    void Verifica_Lineas(TCjtoPolilineasCoords& set);

    bool CanUndo() const { return !pasos.empty(); }
    bool CanRedo() const { return !rehacer.empty(); }
    int LastEdit() const;  // 0: there is none
    bool Holds(int edit) const;
    void CancelBehind(int edit);  // what was kept since didn't take place

private:
    struct TUnUndoEditLineas;
    using Steps = std::deque<std::unique_ptr<TUnUndoEditLineas>>;  // the last one is next

    void Push(TCjtoPolilineasCoords& set, TUnUndoEditLineas step);
    void Apply(TCjtoPolilineasCoords& set, TUnUndoEditLineas& step, bool undoing);
    void Restore(TCjtoPolilineasCoords& set, TUnUndoEditLineas& step);
    void PutBack(TCjtoPolilineasCoords& set);  // what was restored, at its place

    Steps pasos, rehacer;
    std::vector<std::pair<TPolilineaCoords*, int64_t>> returned_;
    RefElemento conjunto;
    int edits_ = 0;  // that there ever were
};
