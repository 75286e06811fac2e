#pragma once
#include <memory>
#include <optional>

#include "view/export/PageLayout.h"

class DString;
class IDCcoord;
class TForm_Imprimir_Mapa;
class TVisor_VarnoGPS;

// Printing the map: asks for scale and paper, shows the pages as frames on the map meanwhile, and prints.
class TMarcosPaginasPrint {
public:
    explicit TMarcosPaginasPrint(TVisor_VarnoGPS& view);
    ~TMarcosPaginasPrint();

    // returns at once; the user goes on with the map while he is asked
    void Imprimir_Rect(const Sheet& area);
    void Pinta(IDCcoord& dc) const;

private:
    void LayOut();
    bool Check(DString& text) const;
    void Print();

    TVisor_VarnoGPS& view_;
    std::unique_ptr<TForm_Imprimir_Mapa> form_;
    Sheet area_;
    std::optional<PageLayout> layout_;  // while he is asked
};
