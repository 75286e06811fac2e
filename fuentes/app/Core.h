#pragma once
#include <cstdint>
#include <functional>
#include <memory>

#include "base/TStringNomFitx.h"
#include "base/Vectors.h"
#include "geo/positions/TPuntoCoord.h"

class MyFrame;
class TDatos_VarnoGPS_PC;
class TVisor_VarnoGPSwx;

// The document and the map view behind the main window: the only file of the shell that knows them.
class Core {
public:
    explicit Core(MyFrame& window);
    ~Core();
    Core(const Core&) = delete;
    Core& operator=(const Core&) = delete;

    bool Initialise(DString& error);  // texts, datums, projections; false: something is missing, go on
    void OpenStartUp(bool& close);    // what the command line names; cierra: the program is to end
    void OpenFiles(VectorS<TStringNomFitx>& files);

    bool Comanda(int id, const char* param, intptr_t& result, DString& error);  // false: not taken
    int Estado(int id, const char* param);                                      // CommandActive ...
    void TranslateTexts();                                                      // to the chosen language
    void Beat();                                                                // each second
    bool MayClose();                                                            // asks about unsaved data

    TDatos_VarnoGPS_PC* Datos() { return data_.get(); }
    TVisor_VarnoGPSwx* View() { return view_.get(); }

private:
    MyFrame& window_;
    std::unique_ptr<TVisor_VarnoGPSwx> view_;  // the root of the data: made first, but it goes first too
    std::unique_ptr<TDatos_VarnoGPS_PC> data_;
    TPuntoCoord centre_;   // where the panels' distances "from here" were read
    bool failed_ = false;  // texts or datums are missing: the last run's files stay as they are
};
