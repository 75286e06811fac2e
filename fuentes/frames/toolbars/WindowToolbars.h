#pragma once

class TDragDropDataZKV;
class TFrame_ToolBarVarno;
class TVisor_VarnoGPS;
class wxAuiManager;
class wxWindow;

// The toolbars of the main window: at its top the buttons and, while a receiver is on, those of the moving
// map; at its left edge the left set, while that holds a command.
class WindowToolbars {
public:
    WindowToolbars(wxAuiManager& docks, TVisor_VarnoGPS& view);  // both outlive it
    ~WindowToolbars();

    void Rebuild();  // the sets, the language or the theme have changed
    void Update();   // the states of the buttons
    void Dock();     // a stored layout has been loaded
    bool Holds(const wxWindow* window) const;
    bool TakeDrag(TDragDropDataZKV& drag);  // false: it isn't over a toolbar

private:
    void Dock(TFrame_ToolBarVarno& toolbar, int thickness);
    bool MovingMapOn() const;

    wxAuiManager& docks_;
    TVisor_VarnoGPS& view_;
    TFrame_ToolBarVarno *top_, *left_;  // children of the window
};
