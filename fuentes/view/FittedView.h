#pragma once
#include <functional>
#include <utility>

#include "canvas/IDC_VarnoGPS.h"

// A view that was chosen for the size of the window. It is chosen again when that size changes, as it does
// while the program starts, until the user moves the view himself.
class FittedView {
public:
    void Fit(IDC_VarnoGPS& camera, std::function<void()> fit) {
        fit_ = std::move(fit);
        fit_();
        Note(camera);
    }
    // The camera is on its way to what `fit` would show at once.
    void FitOnArrival(std::function<void()> fit) {
        fit_ = std::move(fit);
        arriving_ = true;
    }
    void Arrived(const IDC_VarnoGPS& camera) {
        if (std::exchange(arriving_, false)) Note(camera);
    }
    bool FitAgain(IDC_VarnoGPS& camera) {  // false: the view is another one by now
        if (!fit_ || camera.Escala() != scale_ || distancia(camera.target, target_) != 0) return false;
        Fit(camera, fit_);
        return true;
    }

private:
    void Note(const IDC_VarnoGPS& camera) {
        target_ = camera.target;
        scale_ = camera.Escala();
    }

    std::function<void()> fit_;
    vector3D target_;
    double scale_ = 0;
    bool arriving_ = false;
};
