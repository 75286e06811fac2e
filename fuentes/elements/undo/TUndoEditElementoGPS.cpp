/*
 * Keeps a stack of steps, the newest at the back, each holding what takes one edit back: a copy, a
 * field's former value or an undo object. Steps name elements by number, and PassNumber hands a
 * lost element's number to its replacement, so that older steps still find it. Pushing ends in
 * Guarda, which counts memory and forgets the oldest actions; Undo takes steps off the back as
 * long as GoWith joins them. While busy_ is set, nothing is pushed or undone. CompleteEdit adds
 * the states before and after an edit, from which Undo restores the former ones.
 */
#include "elements/undo/TUndoEditElementoGPS.h"

#include <algorithm>
#include <set>

#include "base/Meanwhile.h"
#include "base/Platform.h"
#include "base/threads/MainThread.h"
#include "commands/Commands.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/ElementFactory.h"
#include "elements/FindOpenFile.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/Losses.h"
#include "elements/lifetime/ElementLinks.h"
#include "elements/undo/MeasuredUndo.h"
#include "files/io/TFicheroZKV_FTP.h"
#include "files/translations/TIdiomaDef.h"

// The type decides which members count: a copy for DELETES and MODIFIES, campo and valor for
// FIELD, undo_v for VIRTUAL, and for CREATES just the numbers.
struct TUndoEditElementoGPS::TUnUndoEditElementoGPS {
    int tipo;
    ElementNumber padre = 0, elemento = 0;
    std::unique_ptr<TElementoGPS> copia;  // knows the parent, which doesn't list it
    std::unique_ptr<TUndoVirtual> undo_v;
    ElementNumber sel = 0;  // to be selected afterwards
    int sel_punto = -1;
    TEnumCampo campo = TEnumCampo(-1);
    TValCampo valor;
    int indice = -1;  // among the parent's children
    bool agrupado = false;
    uint64_t series = 0;  // of one OneAction; 0: none
    unsigned tick = GetTickCountAdv();
    size_t memoria = 0;
    uint64_t number = 0;
    // Of a complete edit: the states that it found, and those that it left.
    struct Change {
        ElementNumber element;
        ContentState before, after;
    };
    std::vector<Change> changes;
    bool complete = false;
    ContentStates states;  // of a file that was taken away
    int phone = TFicheroZKV_FTP::Session();

    // Of a list or track: the parts of it that former steps change, with their places in the copy. When the
    // copy comes back it brings others, which take their numbers. Of a route, all to which somebody refers.
    // A track has points, and waypoints: ~i is the place of one of these.
    std::map<ElementNumber, int> parts;

    explicit TUnUndoEditElementoGPS(int type) : tipo(type) {}
    void NoteParts(const Steps& former, TElementoGPS& whole);
    void PassPartsTo(TElementoGPS& whole) const;
    ~TUnUndoEditElementoGPS() {
        // The parent doesn't list the copy and may be gone by now, so the copy lets go of it
        // before it is destroyed.
        if (copia) copia->padre = nullptr;
    }
};

TUndoEditElementoGPS::TUndoEditElementoGPS() = default;
TUndoEditElementoGPS::~TUndoEditElementoGPS() = default;

static TElementoGPS* ElementOf(const auto& step) {
    return step.undo_v ? step.undo_v->Element() : NumberedElement(step.elemento);
}

static bool LiesIn(const TElementoGPS* e, const TElementoGPS& holder) {
    while (e && e != &holder) e = e->padre;
    // Not null only if the holder was met on the way up. An element lies in itself, and null lies
    // nowhere.
    return e;
}

// ---- Pushing

static bool IsCopyable(TTipoObjetoGPS type) {
    switch (type) {
        case OBJ_Track:
        case OBJ_Route:
        case OBJ_Waypoint:
        case OBJ_WaypointFile:
        case OBJ_TrackPoint:
        case OBJ_Photo:
        case OBJ_AttachedFile:
            return true;
        default:
            return false;
    }
}

// Bringing back a copy replaces the parts of the element by other objects, and former steps that
// name the old ones would no longer find them. So this notes where those parts stand now, while
// the places in the element and in its copy agree.
void TUndoEditElementoGPS::TUnUndoEditElementoGPS::NoteParts(const Steps& former, TElementoGPS& whole) {
    for (const auto& step : former) {
        if (step->padre != elemento || parts.contains(step->elemento)) continue;
        const TElementoGPS* const part = NumberedElement(step->elemento);
        if (!part || part->padre != &whole) continue;
        if (const int place = whole.Indice_Subobjeto(part); place >= 0) parts[step->elemento] = place;
        // ~i is negative for each index, ~0 being -1 and ~2 being -3, so it can't be mistaken for
        // a place among the children. It replaces the place noted above.
        for (int i = 0; whole.Tipo() == OBJ_Track && part->Tipo() == OBJ_Waypoint && i < whole.Numero(); i++)
            if (whole.ElemN(i) == part) parts[step->elemento] = ~i;
    }
    for (int i = 0; whole.Tipo() == OBJ_Route && i < whole.Numero(); i++)
        if (TElementoGPS* const waypoint = whole.ElemN(i); HasNumber(waypoint))
            parts[NumberOfElement(waypoint)] = i;
}

// The reverse of NoteParts: what stands at a noted place takes the number of the part that stood
// there before.
void TUndoEditElementoGPS::TUnUndoEditElementoGPS::PassPartsTo(TElementoGPS& whole) const {
    for (const auto& [number, place] : parts) {
        TElementoGPS* const point = whole.GetSubObjeto(place);
        TElementoGPS* const part = point ? point : whole.ElemN(place < 0 ? ~place : place);
        if (part) PassNumber(number, *part);
    }
}

// For MODIFIES and DELETES this has to come before the change, as it copies the element and its
// place as they are now. For CREATES it comes when the element has its parent. False means that
// there is no step, and that the edit can't be undone from here.
bool TUndoEditElementoGPS::Empila(TElementoGPS& e, int type, bool grouped) {
    if (e.Tipo() == OBJ_Polyline) return !busy_ && visor && visor->KeepPolyline(e, type, grouped);
    TElementoGPS* parent = e.GetPadre();
    if (busy_ || !parent || !IsCopyable(e.Tipo())) return false;
    auto step = std::make_unique<TUnUndoEditElementoGPS>(type);
    step->padre = NumberOfElement(parent);
    step->elemento = NumberOfElement(&e);
    step->agrupado = grouped;
    if (type == DELETES) step->indice = parent->Indice_Subobjeto(&e);
    if (type == DELETES && e.IsFile()) step->states = StatesOf(e);
    if (type != CREATES) {
        step->copia.reset(CreateElement(e.Tipo(), parent));
        TElementoGPS::TParamsClonate p{e.Tipo(), step->copia.get()};
        // Guarda comes last, so a failed copy leaves the stack and its memory count as they were.
        if (!step->copia || !e.Clonate(p)) return false;
        if (type == DELETES) step->copia->bits.modificado = e.bits.modificado;  // it comes back as it was
        step->memoria = step->copia->MemoriaUsada();
    }
    if (type == MODIFIES || (type == DELETES && e.IsFile())) step->NoteParts(steps_, e);
    if (visor) {
        int point = -1;
        TElementoGPS* selected = visor->Selected(point);
        // An element about to be deleted isn't noted as the selected one. With sel left at 0,
        // UndoStep selects the element that comes back.
        if (selected && (type != DELETES || selected != &e)) {
            step->sel = NumberOfElement(selected);
            step->sel_punto = point;
        }
    }
    Guarda(std::move(step));
    return true;
}

// Keeps the element itself instead of a copy. After true the step owns it and the caller must not
// delete it; after false it is still the caller's.
bool TUndoEditElementoGPS::TakeRemoved(TElementoGPS& e, TElementoGPS& parent, int index, bool grouped) {
    if (busy_) return false;
    parent.Destroying(&e);  // who refers to it lets go
    e.padre = nullptr;
    auto step = std::make_unique<TUnUndoEditElementoGPS>(DELETES);
    step->padre = NumberOfElement(&parent);
    step->elemento = NumberOfElement(&e);
    step->indice = index;
    step->agrupado = grouped;
    step->memoria = e.MemoriaUsada();
    step->copia.reset(&e);
    Guarda(std::move(step));
    return true;
}

void TUndoEditElementoGPS::Clear() {
    MainThreadOnly();
    steps_.clear();
    memory_ = 0;
}

bool TUndoEditElementoGPS::Empila_Propiedad(TElementoGPS& e, TEnumCampo field) {
    if (busy_) return false;
    auto step = std::make_unique<TUnUndoEditElementoGPS>(FIELD);
    step->elemento = NumberOfElement(&e);
    step->campo = field;
    // Reads the present value, so the call has to come before the change.
    e.Retorna_Val_Campo_Global1(field, step->valor, true, false);
    Guarda(std::move(step));
    return true;
}

// After true the step owns the object; after false it stays with the caller.
bool TUndoEditElementoGPS::Empila_UndoV(TUndoVirtual* u, bool grouped) {
    if (busy_ || !u) return false;
    auto step = std::make_unique<TUnUndoEditElementoGPS>(VIRTUAL);
    step->undo_v.reset(u);
    step->agrupado = grouped;
    // Without a measure the number of steps is the limit: with 21 single steps on the stack, the
    // oldest goes. Steps of other kinds count too, but the last action is spared even if it alone
    // has more than 20.
    auto* const measured = dynamic_cast<MeasuredUndo*>(u);
    if (measured) step->memoria = measured->Bytes();
    Guarda(std::move(step));
    while (!measured && steps_.size() > 20 && ActionSteps() < steps_.size()) ForgetAction();
    return true;
}

void TUndoEditElementoGPS::Guarda(std::unique_ptr<TUnUndoEditElementoGPS> step) {
    MainThreadOnly();
    memory_ += step->memoria;
    // Numbers rise from the front of the stack to its back, and CompleteEdit's search for its
    // first step relies on that.
    step->number = ++pushed_;
    step->series = series_;
    // Pushed before the loop, which stops when only the last action is left. An action that alone
    // takes more than MaxMemory is therefore kept, and can still be undone.
    steps_.push_back(std::move(step));
    while (memory_ > MaxMemory && ActionSteps() < steps_.size()) ForgetAction();
}

// Needs at least one step. Goes on until the next step begins an action of its own, as an action
// that has lost its beginning could only be undone in part.
void TUndoEditElementoGPS::ForgetAction() {
    for (bool all = false; !all;) {
        const auto former = std::move(steps_.front());
        steps_.pop_front();
        memory_ -= former->memoria;
        all = steps_.empty() || !GoWith(*former, *steps_.front());
    }
}

// In a series they are apart, as they were made.
bool TUndoEditElementoGPS::GoWith(const TUnUndoEditElementoGPS& former,
                                  const TUnUndoEditElementoGPS& step) const {
    // agrupado joins a step to the one before it. Equal series join only after the OneAction has
    // ended, and a series of 0 joins nothing.
    return step.agrupado || (!series_ && step.series && step.series == former.series);
}

// Counts from the back. Of the steps A, B, C and D, with C and D grouped, D goes with C and C with
// B, which makes 3; an empty stack gives 0.
size_t TUndoEditElementoGPS::ActionSteps() const {
    size_t n = std::min<size_t>(steps_.size(), 1);
    while (n < steps_.size() && GoWith(*steps_[steps_.size() - n - 1], *steps_[steps_.size() - n])) n++;
    return n;
}

// Drops the last step without undoing it: the one step, not its whole action.
bool TUndoEditElementoGPS::UndoCancel(TElementoGPS&) {
    MainThreadOnly();
    if (busy_ || steps_.empty()) return false;
    memory_ -= steps_.back()->memoria;
    steps_.pop_back();
    return true;
}

// What it was grouped with stays one action.
void TUndoEditElementoGPS::Forget(const TElementoGPS& holder) {
    MainThreadOnly();
    // When the first step of an action goes, the next one that stays becomes its first. Of A, B
    // and C, with B and C grouped and only A gone, B loses its mark and C stays with B. Otherwise
    // B would join the action before.
    bool firstHasGone = false;
    std::erase_if(steps_, [&](const auto& step) {
        const bool goes = LiesIn(ElementOf(*step), holder);
        if (goes) {
            memory_ -= step->memoria;
            firstHasGone |= !step->agrupado;
        } else if (std::exchange(firstHasGone, false)) {
            step->agrupado = false;
        }
        return goes;
    });
}

// Inside another OneAction the outer series goes on, so that both make one action. A new series
// takes the number that the next step will have, which is never 0 and above those of former steps.
TUndoEditElementoGPS::OneAction::OneAction(TUndoEditElementoGPS& undo)
    : undo_(undo), former_(std::exchange(undo.series_, undo.series_ ? undo.series_ : undo.pushed_ + 1)) {}
TUndoEditElementoGPS::OneAction::~OneAction() { undo_.series_ = former_; }

// False until the series has pushed its first step, even though a OneAction is open.
bool TUndoEditElementoGPS::InOneAction() const {
    return series_ && !steps_.empty() && steps_.back()->series == series_;
}

// Puts back what it found instead of false, so that an inner one doesn't end the outer one.
TUndoEditElementoGPS::Unnoticed::Unnoticed(TUndoEditElementoGPS& undo)
    : undo_(undo), wasBusy_(std::exchange(undo.busy_, true)) {}
TUndoEditElementoGPS::Unnoticed::~Unnoticed() { undo_.busy_ = wasBusy_; }

// ---- Complete edits

// To the byte. A layer's value, for one, doesn't bring back that it had none of its own.
static bool ComesBack(int step, TEnumCampo field, TTipoObjetoGPS kind) {
    if (step != TUndoEditElementoGPS::FIELD) return kind != OBJ_Photo;
    if (field == CAMPO_WaypointVisit || field == CAMPO_WaypointVisitComment) return true;  // not in its file
    return kind == OBJ_Track || kind == OBJ_Route || kind == OBJ_WaypointFile;
}

static bool AllComeBack(const TElementoGPSMultipleProps& several) {
    for (const TElementoGPS& member : several.elems)
        if (!IsCopyable(member.Tipo())) return false;
    return true;
}

// With 7 steps pushed so far, NEW_Steps makes the edit begin at number 8; otherwise the last step,
// number 7, already belongs to it.
CompleteEdit::CompleteEdit(TUndoEditElementoGPS& undo, TElementoGPS& e, Begin begin)
    : undo_(undo), first_(undo.pushed_ + (begin == NEW_Steps)) {
    Watch(e);
    if (auto* several = dynamic_cast<TElementoGPSMultipleProps*>(&e); several && AllComeBack(*several))
        for (TElementoGPS& member : several->elems) Watch(member);
    // The edit goes on with a step that is there already, so the present states aren't those
    // before it. If the last step took an element from 4 to 5 and it is still at 5, the edit began
    // at 4. If it is at another state, the beginning isn't known and becomes 0.
    if (begin == NEW_Steps || undo.steps_.empty()) return;
    const auto& known = undo.steps_.back()->changes;
    for (auto& [number, state] : before_) {
        const auto same = [&](auto& change) { return change.element == number && change.after == state; };
        const auto change = std::find_if(known.begin(), known.end(), same);
        state = change == known.end() ? 0 : change->before;
    }
}

// The holders are watched too, up to the outermost. One that is already listed ends the climb, as
// its own holders were listed with it.
void CompleteEdit::Watch(TElementoGPS& e) {
    for (TElementoGPS* holder = &e; holder; holder = holder->padre)
        if (!before_.try_emplace(NumberOfElement(holder), StateOf(*holder)).second) return;
}

// Of several actions, each can be taken back without the others.
CompleteEdit::~CompleteEdit() {
    const auto end = undo_.steps_.end();
    // The steps are sorted by number, so the first one of this edit is found by halving.
    const auto begin =
        std::partition_point(undo_.steps_.begin(), end, [&](auto& s) { return s->number < first_; });
    if (begin == end || !std::all_of(begin + 1, end, [](auto& s) { return s->agrupado; })) return;
    for (auto step = begin; step != end; step++) {
        // An element that is gone, as after its deletion, has no kind to ask for; its step counts
        // as complete.
        const TElementoGPS* const e = NumberedElement((*step)->elemento);
        (*step)->complete = !e || ComesBack((*step)->tipo, (*step)->campo, e->Tipo());
        // The entries added below span the whole edit, so those of its single steps would count
        // twice.
        std::erase_if((*step)->changes, [&](auto& change) { return before_.contains(change.element); });
    }
    // Goes to the last step, which is the first to be undone. Elements that no longer exist are
    // left out.
    for (const auto& [number, state] : before_)
        if (TElementoGPS* e = NumberedElement(number))
            undo_.steps_.back()->changes.push_back({number, state, StateOf(*e)});
}

// The states that the last steps bring back. Empty: nobody knows.
std::map<ElementNumber, ContentState> TUndoEditElementoGPS::StatesBefore(size_t lastSteps) const {
    // Follows the changes back from the present state. An element now at 9, with the steps 4 to 7
    // and 7 to 9, comes out at 4. If it has been changed since without a step, and is at 10, the
    // chain breaks at once: it becomes 0 and is left out.
    std::map<ElementNumber, ContentState> states;
    for (auto step = steps_.rbegin(); step != steps_.rbegin() + ptrdiff_t(lastSteps); step++) {
        // One step that doesn't bring back the exact content spoils the answer for the whole
        // action.
        if (!(*step)->complete) return {};
        for (const auto& change : (*step)->changes) {
            TElementoGPS* const e = NumberedElement(change.element);
            if (!e) continue;
            ContentState& state = states.try_emplace(change.element, StateOf(*e)).first->second;
            state = state == change.after ? change.before : 0;
        }
    }
    std::erase_if(states, [](const auto& known) { return !known.second; });
    return states;
}

static void Return(const std::map<ElementNumber, ContentState>& states) {
    for (const auto& [number, state] : states)
        if (TElementoGPS* e = NumberedElement(number)) BackTo(*e, state);
}

// ---- Undoing

bool TUndoEditElementoGPS::Knows(const TElementoGPS* e) const { return visor && e && visor->Knows(e); }

// Whether all that the last action took away has a place to come back to. Else what it created stays: a moved
// element would be lost at both ends.
bool TUndoEditElementoGPS::CanRestore() const {
    const auto from = steps_.end() - ptrdiff_t(ActionSteps());
    return std::all_of(from, steps_.end(), [&](const auto& p) {
        // The parent may also be coming back itself, with the same action.
        return p->tipo != DELETES || Knows(NumberedElement(p->padre)) ||
               std::any_of(from, steps_.end(),
                           [&](const auto& q) { return q->tipo == DELETES && q->elemento == p->padre; });
    });
}

// Undoes a step that is already off the stack. It may alter the step: sel tells Undo what to
// select, and a returned element leaves copia. With erase false, created elements stay and the
// step fails.
bool TUndoEditElementoGPS::UndoStep(TUnUndoEditElementoGPS& p, bool erase) {
    if (p.tipo == VIRTUAL) return p.undo_v->Undo();
    DString error;
    if (p.tipo == DELETES) {
        TElementoGPS* parent = NumberedElement(p.padre);
        if (!Knows(parent)) return false;
        // Its file may be open again. Two that have one file would save over each other; photos don't. What
        // only has a name so far has none, and another one may be called the same.
        const bool onlyNamed = p.copia->bits.nuevo && !p.copia->nombre.Path_Absoluto();
        const bool isWhole = p.copia->IsFile() && p.copia->Tipo() != OBJ_Photo && !onlyNamed;
        const bool wentWithPhone = isWhole && TFicheroZKV_FTP::HasGone(p.copia->nombre, p.phone);
        TElementoGPS* const open =
            isWhole && !wentWithPhone ? FindOpenFile(parent, p.copia->nombre) : nullptr;
        // The file is open again and the copy has nothing unsaved, so there is nothing to insert:
        // the open one is selected, and that counts as success. A copy with changes is inserted
        // beside it, but has to leave the file.
        if (open && !p.copia->Modificado()) return p.sel = NumberOfElement(open), true;
        TParamsInsertaHijo where{.pos = p.indice};
        if (!parent->Inserta_Hijo(*p.copia, where, error)) return false;
        // Released only after the insertion has succeeded; until then the step owns the copy and
        // destroys it on failure.
        TElementoGPS* returned = p.copia.release();
        if (where.copied) returned = where.copied;  // a track has moved it into its block
        returned->Deselecciona();
        // Former steps that name the deleted element now find this one.
        PassNumber(p.elemento, *returned);
        p.PassPartsTo(*returned);
        if (open || wentWithPhone)
            LeaveFile(*returned);
        else if (p.states.now)
            Inherit(*returned, p.states);
        if (!p.sel) p.sel = p.elemento;
        return true;
    }
    TElementoGPS* e = NumberedElement(p.elemento);
    if (!Knows(e)) return false;
    switch (p.tipo) {
        case CREATES:
            if (!erase) return false;
            // The element is about to go, so it can't be selected afterwards.
            if (p.sel == p.elemento) p.sel = 0;
            visor->Elimina(e);
            return true;
        case MODIFIES: {
            // Copies back into the living element, which stays the same object and keeps its
            // number; only its parts are new.
            TElementoGPS::TParamsClonate a{p.copia->Tipo(), e, true};
            // After "Save as", or when it has left its file, it must not go back there, and be saved over it.
            const bool neverHadFile = e->bits.nuevo && p.copia->bits.nuevo;
            if (e->IsFile() && !neverHadFile)
                p.copia->nombre = e->nombre, p.copia->bits.nuevo = e->bits.nuevo;
            if (!p.copia->Clonate(a)) return false;
            p.PassPartsTo(*e);
            e->TeModifique();  // it may have been saved since
            e->Deselecciona();
            return true;
        }
        case FIELD:
            return e->Modifica_Campo_Global2(p.campo, p.valor, error);
        default:
            return false;
    }
}

static bool IsGone(const auto& step) { return step->undo_v && step->undo_v->IsGone(); }

bool TUndoEditElementoGPS::CanUndo() const {
    return std::any_of(steps_.rbegin(), steps_.rend(), [](const auto& step) { return !IsGone(step); });
}

// Only the steps at the back go. One further down stays until those above it are gone.
void TUndoEditElementoGPS::DropGone() {
    while (!steps_.empty() && IsGone(steps_.back())) {
        memory_ -= steps_.back()->memoria;
        steps_.pop_back();
    }
}

// Takes back a single step, even of a larger action. Unlike Undo it erases created elements in any
// case, and leaves the selection alone.
bool TUndoEditElementoGPS::TakeBack() {
    MainThreadOnly();
    if (busy_ || steps_.empty()) return false;
    // Undoing edits elements too, and those edits must not be pushed as new steps.
    const Meanwhile noOther(busy_, true);
    const auto states = StatesBefore(1);
    const auto p = std::move(steps_.back());
    steps_.pop_back();
    memory_ -= p->memoria;
    const bool ok = UndoStep(*p, true);
    if (ok) Return(states);
    return ok;
}

bool TUndoEditElementoGPS::Undo() {
    MainThreadOnly();
    if (!busy_) DropGone();
    if (busy_ || steps_.empty()) return false;
    const Meanwhile noOther(busy_, true);
    // Asked while the whole action is still on the stack, as it looks through its steps.
    const bool erase = CanRestore();
    // Before the first step is undone, since undoing gives the elements new states.
    const auto states = StatesBefore(ActionSteps());
    for (bool all = true;;) {
        const auto p = std::move(steps_.back());
        steps_.pop_back();
        memory_ -= p->memoria;
        const bool ok = UndoStep(*p, erase);
        all &= ok;
        // A step that fails doesn't stop the others of its action, but the former states are then
        // not restored. The selection and the answer come from the step undone last, which is the
        // action's first.
        if (!steps_.empty() && GoWith(*steps_.back(), *p)) continue;
        if (all) Return(states);
        TElementoGPS* selected = NumberedElement(p->sel);
        if (Knows(selected)) visor->Select(selected, p->sel_punto);
        return ok;
    }
}

// ---- The toolbar's button

int TUndoEditElementoGPS::Numero() const { return int(steps_.size()); }

TElementoGPS* TUndoEditElementoGPS::LastElement() const {
    return steps_.empty() ? nullptr : ElementOf(*steps_.back());
}

bool TUndoEditElementoGPS::Changes(const TElementoGPS& holder) const {
    return std::ranges::any_of(steps_, [&](const auto& step) { return LiesIn(ElementOf(*step), holder); });
}

TUndoVirtual* TUndoEditElementoGPS::LastVirtual() const {
    return steps_.empty() ? nullptr : steps_.back()->undo_v.get();
}

int TUndoEditElementoGPS::MemoriaUsada() const { return 4 * Numero(); }
int TUndoEditElementoGPS::TempsUltimoPush() const { return steps_.empty() ? 0 : int(steps_.back()->tick); }

bool TUndoEditElementoGPS::IsRecent() const {
    return !steps_.empty() && GetTickCountAdv() - steps_.back()->tick < 10000;
}

DString TUndoEditElementoGPS::GetHint() {
    const auto& texts = PtrIdiomaDef->DudazUZI;
    DString text = texts[120];  // "Undo"
    if (steps_.empty()) return text;
    const auto& last = *steps_.back();
    TElementoGPS* e = last.copia.get();
    if (!e) e = NumberedElement(last.elemento);
    DString name;
    // A copy can be asked for its name in any case, a living element only while the visor knows
    // it.
    if (e && (e == last.copia.get() || Knows(e))) e->Nom__Elemento(name);
    if (!name.strlen()) return text;
    const auto first = steps_.end() - ptrdiff_t(ActionSteps());
    bool alike = true;
    std::set<ElementNumber> elements;
    std::for_each(first, steps_.end(), [&](const auto& s) {
        if (last.tipo == DELETES && s->undo_v) return;  // brings back the file of one of them
        alike &= s->tipo == last.tipo;
        // A set, so several steps on one element count once. Three deleted waypoints give "3
        // elements", but three edits of one waypoint keep its name.
        elements.insert(s->elemento);
    });
    if (alike && elements.size() > 1) name.Dsprintf(texts[21035], int(elements.size()));  // "%d elements"
    // e isn't null here: without it the name would be empty, and the plain text already returned.
    text = last.tipo == DELETES && e->IsFile() ? texts[24223]                             // "Undo: close %s"
           : last.tipo == DELETES              ? texts[24220]                             // "Undo: delete %s"
           // Steps that differ change something: it was moved, say.
           : last.tipo == CREATES && alike ? texts[24221]   // "Undo: add %s"
                                           : texts[24222];  // "Undo: change %s"
    text.Sustituye("%s", name);
    return text;
}

TDibIG* TUndoEditElementoGPS::GetBotIcon() {
    // Loaded at the first call. If the strip can't be had, both icons stay null, null is returned,
    // and the next call tries again.
    if (const TDibIG* strip = icon_ ? nullptr : CacheBMP->Carga_DIB_symbols_skins("buttons24.png")) {
        const int side = std::abs(strip->Height()), n = IDiconComanda(CMD_Undo);
        // The strip is a row of squares as wide as it is high. With a side of 24 and n = 5 the
        // piece has columns 120 to 144; in the strip of double size it is 240 to 288, and 48 high.
        const TRectIG piece(n * side, 0, (n + 1) * side, side);
        for (auto* icon : {&icon_, &recentIcon_}) {
            *icon = std::make_unique<TDibIG>();
            strip->Copia_Trozo(**icon, piece);
        }
        // Exchanging red and blue tells the icon for a recent step from the usual one, without a
        // picture of its own.
        recentIcon_->Invierte_Rojo_Azul();
        if (const TDibIG* large = CacheBMP->Carga_DIB_symbols_skins("buttons48.png")) {
            recentIcon_->twice = std::make_unique<TDibIG>();
            large->Copia_Trozo(*recentIcon_->twice, {2 * piece.left, 0, 2 * piece.right, 2 * side});
            recentIcon_->twice->Invierte_Rojo_Azul();
        }
    }
    return (IsRecent() ? recentIcon_ : icon_).get();
}
