#pragma once
#include <utility>

#include "view/TVisor_VarnoGPS.h"

// What the panels are to hear. While somebody makes a long series of changes it waits, and they hear of all
// at once. Panels remember elements by number, and so bear that some are gone meanwhile.
class PanelNews {
public:
    enum Kind { Data = 1, Selection = 2 };

    explicit PanelNews(TVisor_VarnoGPS& view) : view_(view) {}

    bool Waits(Kind kind) {
        if (held_) waiting_ |= kind;
        return held_;
    }
    bool Held() const { return held_; }
    void Hold() { held_ = true; }
    void Tell() {
        held_ = false;
        const int news = std::exchange(waiting_, 0);
        if (news & Data) view_.Datos_Modificados(nullptr);
        if (news & Selection) view_.Cambia_Objeto_Seleccionado();
    }

private:
    TVisor_VarnoGPS& view_;
    bool held_ = false;
    int waiting_ = 0;
};

// While it lives they wait: each file that is added would make them read all that are open.
class PanelsWait {
public:
    explicit PanelsWait(TVisor_VarnoGPS& view) : news_(view.Tool<PanelNews>()), tells_(!news_.Held()) {
        news_.Hold();
    }
    PanelsWait(const PanelsWait&) = delete;
    ~PanelsWait() {
        if (tells_) news_.Tell();
    }

private:
    PanelNews& news_;
    const bool tells_;
};
