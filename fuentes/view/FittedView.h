#pragma once
#include <functional>

#include "canvas/IDC_VarnoGPS.h"

// A view that was chosen for the size of the window. It is chosen again when that size changes, as it does
// while the program starts, until the user moves the view himself.
class FittedView {
public:
    void Fit(IDC_VarnoGPS& camera, std::function<void()> fit) {
        fit_ = std::move(fit);
        fit_();
        target_ = camera.target;
        scale_ = camera.Escala();
    }
    bool FitAgain(IDC_VarnoGPS& camera) {  // false: the view is another one by now
        if (!fit_ || camera.Escala() != scale_ || distancia(camera.target, target_) != 0) return false;
        Fit(camera, fit_);
        return true;
    }

private:
    std::function<void()> fit_;
    vector3D target_;
    double scale_ = 0;
};
