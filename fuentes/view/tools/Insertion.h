#pragma once
#include <functional>
#include <memory>

#include "elements/TElementoGPS.h"

class TCjtoPolilineasCoords;
class TVisor_VarnoGPS;

// A copy that can be put elsewhere, with all that the user or other programs have written: whole, but for
// what ties it to its place. It may be changed, saves itself nowhere, and is neither signed nor a flight of
// the log book. Null: it is of a kind that can't be copied.
std::unique_ptr<TElementoGPS> CopyOf(const TElementoGPS& e);
// For one that has been put there: a file of tracks, routes or waypoints is then nowhere but in the window.
void MarkAsUnsaved(TElementoGPS& copy);

// Puts an element that has no parent into a target, as a step of undo; `join` adds it to the step before.
// Without a view, which has the undo, it can't be undone.
//
// Some targets merge what they are given and delete it, so the caller goes on with the answer: the new child,
// or the target that merged it. Null: it was refused, and is still the caller's.
TElementoGPS* InsertWithUndo(TVisor_VarnoGPS* view, TElementoGPS& target, int position, TElementoGPS& e,
                             bool join, DString& error);

// Before something is put into the target: whether a signed flight may lose its signature for it.
bool MayBePutInto(TElementoGPS& target, const TElementoGPS& e);

// The target takes its content in, and gets no new child.
bool MergesInto(const TElementoGPS& target, const TElementoGPS& e);
// False where only the content of such an element is taken: whoever has made it keeps it.
bool TakesOver(const TElementoGPS& target, const TElementoGPS& e);

// The features that a layer, a list of layers or an editable vector map shows; null for others.
TCjtoPolilineasCoords* FeaturesOf(TElementoGPS* e);
// Makes a change that adds features to a set. Undo takes them away again, with the layers made for them.
void AddFeatures(TVisor_VarnoGPS& view, TCjtoPolilineasCoords& features, bool join,
                 const std::function<void()>& add);
