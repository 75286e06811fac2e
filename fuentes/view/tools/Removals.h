#pragma once
#include <memory>
#include <span>
#include <unordered_set>
#include <vector>

#include "elements/lifetime/ElementLinks.h"
#include "elements/undo/TUndoEditElementoGPS.h"

class TVisor_VarnoGPS;

// Takes elements out of the document for the map view, and serves the document's undo.
//
// A deleted waypoint or attachment stays in sight for a second, marked, so that the user sees what goes. Who
// saves, closes or undoes calls Finish first. Undo keeps a removed file or waypoint itself, not a copy.
class Removals : public UndoView {
public:
    explicit Removals(TVisor_VarnoGPS& view) : view_(view) {}

    bool Remove(TElementoGPS& e, bool join, bool ignoreMap);  // see Elimina_Objeto
    std::unique_ptr<TElementoGPS> TakeOut(
        TElementoGPS& e);  // to add it again later; undo knows nothing of it
    bool Waiting() const { return !actions_.empty(); }
    void Finish();
    bool Undo();  // the last action, with one notice

    bool Knows(const TElementoGPS* e) override;
    void Elimina(TElementoGPS* e) override;
    TElementoGPS* Selected(int& part) override;
    void Select(TElementoGPS* e, int part) override;
    bool KeepPolyline(TElementoGPS& line, int kind, bool join) override;

private:
    bool RemoveSelection(bool join);
    bool RemoveLines(std::span<const ElementNumber> elements, bool join);
    bool Elimina_Objeto_RojoCrash(TElementoGPS& e, bool join);
    // `keeper`: takes the element over, unless undo does.
    bool RemoveNow(TElementoGPS& e, bool join, int index, std::unique_ptr<TElementoGPS>* keeper = nullptr);

    TVisor_VarnoGPS& view_;
    std::vector<std::vector<ElementNumber>> actions_;  // those that wait; each is one step of undo
    std::unordered_set<ElementNumber> waiting_;
    int finished_ = 0;
};

// Holds back Modificado_Objetos for as long as it lives; its owner reports the changes afterwards.
class QuietChanges {
public:
    explicit QuietChanges(TVisor_VarnoGPS& view);
    ~QuietChanges();
    QuietChanges(const QuietChanges&) = delete;
    QuietChanges& operator=(const QuietChanges&) = delete;

private:
    TVisor_VarnoGPS& view_;
    const bool wasBusy_;
};
