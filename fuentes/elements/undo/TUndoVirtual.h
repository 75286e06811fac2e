#pragma once

// Something that can be undone by itself, handed to TUndoEditElementoGPS.
class TUndoVirtual {
public:
    virtual ~TUndoVirtual() = default;
    virtual bool Undo() = 0;
};
