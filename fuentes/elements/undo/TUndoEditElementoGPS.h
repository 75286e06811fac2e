#pragma once
#include <deque>
#include <map>
#include <memory>
#include <vector>

#include "base/DString.h"
#include "elements/lifetime/ElementLinks.h"
#include "elements/undo/ContentStates.h"
#include "elements/undo/TUndoVirtual.h"

class TDibIG;
class TElementoGPS;
enum TEnumCampo : int;

// What the undo needs of the map view.
class UndoView {
public:
    virtual ~UndoView() = default;
    virtual bool Knows(const TElementoGPS* e) = 0;   // it is loaded
    virtual void Elimina(TElementoGPS* e) = 0;       // without asking
    virtual TElementoGPS* Selected(int& point) = 0;  // point: of it, -1 none
    virtual void Select(TElementoGPS* e, int point) = 0;
    // Keeps a polyline of a map, whose set has an undo of its own, and pushes that as a step. False: it is of
    // none.
    virtual bool KeepPolyline(TElementoGPS& /*linea*/, int /*tipo*/, bool /*agrupado*/) { return false; }
};

// Takes edits of elements back, the last one first. Main thread only.
//
// Each command pushes a step before it changes something, or after it created something. Steps of one user
// action are grouped and undone together. The oldest actions are forgotten when the copies take too much
// memory, and beyond 20 steps when a TUndoVirtual comes in.
class TUndoEditElementoGPS {
public:
    enum EKind {
        DELETES = 0,   // before the element is taken out of its parent
        CREATES = 1,   // after it was created or inserted
        MODIFIES = 2,  // before it is changed
        FIELD = 3,
        VIRTUAL = 4,
    };

    TUndoEditElementoGPS();
    ~TUndoEditElementoGPS();

    UndoView* visor = nullptr;           // without one only a TUndoVirtual can be undone
    size_t MaxMemory = size_t(1) << 30;  // bytes of copies; the last action is always kept

    // grouped: goes with the step before it. False: nothing was pushed, as for an element without parent or
    // of a kind that can't be copied.
    bool Empila(TElementoGPS& e, int type, bool grouped);
    // In the place of DELETES, for an element that has just left its parent: the step keeps it, not a copy.
    // False: it stays the caller's.
    bool TakeRemoved(TElementoGPS& e, TElementoGPS& parent, int index, bool grouped);
    bool Empila_Propiedad(TElementoGPS& e, TEnumCampo field);  // before the field is changed
    bool Empila_UndoV(TUndoVirtual* u, bool grouped = false);  // takes it over when it answers true
    bool Undo();
    bool CanUndo() const;                     // false also when all that is left can do nothing any more
    void Clear();                             // forgets all steps
    bool UndoCancel(TElementoGPS& e);         // forgets the last step: the change didn't take place
    bool TakeBack();                          // undoes the last step alone, however it is grouped
    void Forget(const TElementoGPS& holder);  // the steps that change it, or what lies in it

    // All that is done while one lives is undone together later, though not meanwhile.
    class OneAction {
    public:
        explicit OneAction(TUndoEditElementoGPS& undo);
        ~OneAction();
        OneAction(const OneAction&) = delete;
        OneAction& operator=(const OneAction&) = delete;

    private:
        TUndoEditElementoGPS& undo_;
        const uint64_t former_;
    };

    bool InOneAction() const;  // the last step, with those to come

    // What is done while one lives can't be undone.
    class Unnoticed {
    public:
        explicit Unnoticed(TUndoEditElementoGPS& undo);
        ~Unnoticed();
        Unnoticed(const Unnoticed&) = delete;
        Unnoticed& operator=(const Unnoticed&) = delete;

    private:
        TUndoEditElementoGPS& undo_;
        const bool wasBusy_;
    };

    int Numero() const;
    TElementoGPS* LastElement() const;               // that the last step changes; null: it is gone, or none
    bool Changes(const TElementoGPS& holder) const;  // some step does so, or what lies in it
    TUndoVirtual* LastVirtual() const;               // the last step, when it is one
    int MemoriaUsada() const;
    DString GetHint();
    int TempsUltimoPush() const;  // GetTickCountAdv, 0 without steps
    bool IsRecent() const;        // less than 10 seconds ago
    TDibIG* GetBotIcon();         // of the toolbar, in another colour while the last step is recent

private:
    friend class CompleteEdit;
    struct TUnUndoEditElementoGPS;
    using Steps = std::deque<std::unique_ptr<TUnUndoEditElementoGPS>>;  // the oldest first

    void Guarda(std::unique_ptr<TUnUndoEditElementoGPS> step);
    void ForgetAction();  // the oldest one
    bool GoWith(const TUnUndoEditElementoGPS& former, const TUnUndoEditElementoGPS& step) const;
    size_t ActionSteps() const;  // of the last one
    void DropGone();             // those at the end that could do nothing
    bool Knows(const TElementoGPS* e) const;
    bool CanRestore() const;
    bool UndoStep(TUnUndoEditElementoGPS& step, bool erase);
    std::map<ElementNumber, ContentState> StatesBefore(size_t lastSteps) const;

    Steps steps_;
    size_t memory_ = 0;
    uint64_t pushed_ = 0;  // steps, ever
    uint64_t series_ = 0;  // while a OneAction lives
    std::unique_ptr<TDibIG> icon_, recentIcon_;
    bool busy_ = false;  // what an undo changes is no edit of the user
};

// The steps pushed while this lives take back all that happens meanwhile to an element, and to what holds it.
//
// Undoing them so brings its file back to the state that it had, and the file isn't marked as changed any
// more if it was saved in that state. After steps pushed without this it stays marked, as it does when
// something has changed that can't be undone.
class CompleteEdit {
public:
    enum Begin { NEW_Steps, WITH_LastStep };  // the latter goes on with what the last step began
    // Of a multiple selection: all its members.
    CompleteEdit(TUndoEditElementoGPS& undo, TElementoGPS& e, Begin begin = NEW_Steps);
    ~CompleteEdit();
    CompleteEdit(const CompleteEdit&) = delete;
    CompleteEdit& operator=(const CompleteEdit&) = delete;

private:
    void Watch(TElementoGPS& e);

    TUndoEditElementoGPS& undo_;
    const uint64_t first_;  // of the steps
    std::map<ElementNumber, ContentState> before_;
};
