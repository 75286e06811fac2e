#pragma once
#include "geo/positions/TPuntoCoord.h"

class IDC_VarnoGPS;

// Where the view is, and how large things on the ground are in it: for a change of its projection, whose
// plane may be scaled otherwise.
class KeptView {
public:
    explicit KeptView(IDC_VarnoGPS& camera);
    void Restore();  // nothing, if there was no view

private:
    IDC_VarnoGPS& camera_;
    TPuntoCoord centre_;
    double scale_ = 0;  // pixels per metre on the ground
};
