#pragma once
#include <wx/bmpbndl.h>
#include <wx/menu.h>

#include <functional>
#include <vector>

#include "commands/Commands.h"
#include "geo/plane/TPointIG.h"

class TVisor_VarnoGPS;

// Makes menus of command sets, and finds the command that a toolkit item stands for.
//
// Items take the numbers from `first` on. A menu belongs to one creator, which must live as long.
class TMenuVarnoGPSCreator {
public:
    struct Entry {
        TComandasVarnoGPS id;
        DString param;
        bool tickable;
    };
    static constexpr int kMaxEntries = 5000;

    // Filled by the main window: runs a command, and says in which state it is (CommandActive ...).
    static inline std::function<void(int id, const char* param)> Ejecuta;
    static inline std::function<int(int id, const char* param)> Estado;

    explicit TMenuVarnoGPSCreator(int first = 20000) : first_(first) {}

    void Vacia() { entries_.clear(); }
    void CreateMenuBar(wxMenuBar& bar, const TVectorComandas& commands, const TVectorComandas& keys);
    void FillMenu(wxMenu& menu, const TVectorComandas& commands, const TVectorComandas* keys = nullptr);

    const Entry* Busca(int item) const;  // null: none of ours
    // Greys and ticks what is no longer as it was. Items that the state calls invisible are greyed, too.
    void Actualiza(wxMenuBar& bar);
    void Actualiza(wxMenu& menu);

    static void Init_Menu_VColor(TVectorComandas& commands);  // of the legend of colours by value

private:
    int New(const TItemComanda& item, bool tickable);

    const int first_;
    std::vector<Entry> entries_;
};

// The menu that opens below a toolbar's button; empty when it has none.
void ObtenSubMenu_Boton(TComandasVarnoGPS id, const char* param, TVectorComandas& commands);
// What a right click on a toolbar of this kind offers.
void CreaMenuContextualToolBar(int type, TVectorComandas& commands, TComandasVarnoGPS id, const char* param);

// The toolkit doesn't tell a window that the mouse rests on it since a menu has gone. To be called after the
// command, which may act on what was pointed at before.
void TellOfRestingMouse();

// Shows a set as a menu at a point of the window, and runs what was chosen.
void ExecContextMenu(wxWindow* window, wxWindow* parent, const TVectorComandas& commands,
                     const TPointIG& point, TVisor_VarnoGPS* view = nullptr, bool = true);

wxBitmapBundle CommandIcon(TComandasVarnoGPS id, const DString& icon = "");  // 24 pixels; may be empty
