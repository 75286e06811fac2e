#pragma once
#include <memory>

#include "base/DString.h"
#include "base/Vectores.h"

class TElementoGPS;
class TVectorComandas;

// The numbers of all that the user can command. They stand in stored menus and toolbars. 10 is a separator.
using TComandasVarnoGPS = int;

// One entry of a menu or toolbar: a command, or a submenu.
struct TItemComanda {
    TComandasVarnoGPS id = -1;  // -1: only the title of `submenu`
    DString nombre;             // empty: the command's own
    DString param;
    DString icono;         // a file, empty: the command's own
    bool defecto = false;  // a double click or Enter runs it
    std::unique_ptr<TVectorComandas> submenu;

    TItemComanda();
    explicit TItemComanda(TComandasVarnoGPS id);
    TItemComanda(const TItemComanda& o);
    ~TItemComanda();
};

// A menu or toolbar, as elements fill it and the window shows it. At most one entry is the default.
class TVectorComandas : public VectorP<TItemComanda> {
public:
    DString nombre;  // the title that it has as a submenu

    TVectorComandas() = default;
    TVectorComandas(const char* titulo, int) : nombre(titulo) {}
    TVectorComandas(const TVectorComandas& o);

    void Anyade_Comanda(TComandasVarnoGPS id, bool defecto = false, const char* nombre = nullptr,
                        const char* param = nullptr, const char* icono = nullptr, int pos = -1, bool = false);
    void Anyade_Popup(const char* titulo, const TVectorComandas& submenu, TComandasVarnoGPS id = -1);
    void Anyade(const TVectorComandas& otro, bool submenu);  // false: its entries one by one
    // The same, with what `e` puts in place of entries whose parameter holds "+menu+" or "+submenu+".
    void Anyade(const TVectorComandas& otro, const TElementoGPS* e);
    using VectorP<TItemComanda>::Anyade;

    int Busca(TComandasVarnoGPS id) const;        // the first one, or -1
    TComandasVarnoGPS GetComandaDefault() const;  // -1: none
    void SetComandaDefault(TComandasVarnoGPS id);
};
