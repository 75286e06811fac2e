#pragma once
#include "base/DString.h"
#include "geo/positions/TPuntoCoord.h"

class IDCcoord;

// The address or place that was sought last, marked on the map until that is clicked.
class FoundPlace {
public:
    void Show(const TPuntoCoord& place, const DString& name) { place_ = place, name_ = name; }
    void Hide() { place_ = TPuntoCoord(); }
    bool Shown() const { return place_.Rellenado(); }
    void Paint(IDCcoord& dc) const;
    const TPuntoCoord* Under(const IDCcoord& dc,
                             const TPuntoCoord& clicked) const;  // null: not under the mark

private:
    TPuntoCoord place_;
    DString name_;
};
