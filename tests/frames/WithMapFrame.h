#pragma once
#include <wx/frame.h>

#include "document/TDatos_VarnoGPS_PC.h"
#include "frames/map/TCFrame_2D.h"
#include "frames/map/TFrame_2D.h"
#include "settings/TConfig.h"
#include "support/WithForms.h"
#include "vcl/painting/TPaintBox.h"
#include "view/TVisor_VarnoGPSwx.h"

// A window with the map area, its controller and its document, and the program's own command sets.
class WithMapFrame : public WithForms {
protected:
    void SetUp() override;
    void TearDown() override;

    // Real movements, to a point of a window.
    static void MoveTo(const wxWindow& window, int x, int y);
    static void Click(const wxWindow& window, int x, int y);
    static void Drag(const wxWindow& window, const wxPoint& from, const wxPoint& to);

    TElementoGPS& OpenTrack();  // of 41 points from south-west to north-east, fitted into the view

    wxFrame* window = nullptr;
    std::unique_ptr<TVisor_VarnoGPSwx> view;
    std::unique_ptr<TDatos_VarnoGPS_PC> document;
    std::unique_ptr<TGestorFormsPpal> panels;
    TFrame_2D* map = nullptr;
};
