#pragma once

class TElementoGPS;

// Something that can be undone by itself, handed to TUndoEditElementoGPS.
class TUndoVirtual {
public:
    virtual ~TUndoVirtual() = default;
    virtual bool Undo() = 0;
    virtual bool IsGone() const { return false; }              // there is nothing left that it could undo
    virtual TElementoGPS* Element() const { return nullptr; }  // that it changes, when it is one
};
