#pragma once
#include <memory>

#include "base/DString.h"
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

class TCampos;
class TElementoGPS;
class TFicheroZKV;
class TItemXML;
class TVectorComandas;

// The numbers of all that the user can command; `commands.def` lists them with their names. They stand in
// stored menus and toolbars. 10 is a separator.
using TComandasVarnoGPS = int;

enum : TComandasVarnoGPS {
#define COMMAND(constant, number, ...) constant = number,
#include "commands/commands.def"
#undef COMMAND
};
// The usual submenus of context menus: these numbers give them their place, and run nothing.
enum : TComandasVarnoGPS { SUBMENU_File = 3062, SUBMENU_Edit = 3064, SUBMENU_Tools = 3065 };

// The display name in the user's language; empty for an unknown command.
void NomComanda(TComandasVarnoGPS id, DString& name, const char* param = nullptr);
// its place in the strip of icons; -1
int IDiconComanda(TComandasVarnoGPS id, bool ticked = false, bool = false);
bool ComandaRepetitiva(TComandasVarnoGPS id);  // runs on while its button is held

bool IsTickableCommand(TComandasVarnoGPS id);  // shows by a tick whether it is on

// The menus, toolbars and key tables that the user can edit.
enum ETipoComandasVarnoGPS {
    TC_Buttons = 0,
    TC_Keys = 1,
    TC_MovingMap = 2,
    TC_Buttons3D = 3,
    TC_MainMenu = 5,
    TC_LeftPanel = 6,
    TC_PopupMap = 13,
    TC_PopupTrack = 14,
    TC_PopupWpt = 15,
    TC_Buttons2D = 16,
    TC_EditPolylines = 17,
    TC_DruvelMenu = 18,
    TC_DruvelButtons = 19,
    TC_DruvelKeys = 20,
};
TVectorComandas* GetVectorComandas_porTipo(int type);  // null: no such set
void Nom_Tipo_Comanda(int type, DString& title);

// The commands that may stand in a set of this kind.
class TListaTodasComandas : public std::vector<TComandasVarnoGPS> {
public:
    void Set_Comandas(int type);
    void SortAlpha();  // by display name
};

// One entry of a menu or toolbar: a command, or a submenu.
struct TItemComanda {
    TComandasVarnoGPS id = -1;  // -1: only the title of `submenu`
    int key = 0;                // of a key table; see Keys.h
    DString nombre;             // empty: the command's own
    DString param;
    DString icono;         // a file, empty: the command's own
    bool defecto = false;  // a double click or Enter runs it
    int version = 0;       // of the program, in which the entry was new
    std::unique_ptr<TVectorComandas> submenu;

    TItemComanda();
    explicit TItemComanda(TComandasVarnoGPS id);
    TItemComanda(const TItemComanda& o);
    ~TItemComanda();

    DString Nombre() const;  // as it is shown, but for references such as "{H12}"
    void Guarda_XML(TItemXML& item) const;
    bool Lee_XML(const TItemXML& item, DString& error, bool = false, int level = 0);  // true
};

// A menu or toolbar, as elements fill it and the window shows it. At most one entry is the default.
//
// A set with a file is read from the user's copy in the application-data folder, else from the program's data
// folder, else it stays empty. Only the main thread changes sets.
class TVectorComandas : public VectorP<TItemComanda> {
public:
    DString nombre;       // the title that it has as a submenu
    TStringNomFitx file;  // "main.vxml"
    int mark = 0;         // 2: a set of the device's own program
    bool modificado = false;

    TVectorComandas() = default;
    TVectorComandas(const char* title, int) : nombre(title) {}
    TVectorComandas(const TVectorComandas& o);

    void Anyade_Comanda(TComandasVarnoGPS id, bool isDefault = false, const char* name = nullptr,
                        const char* param = nullptr, const char* icon = nullptr, int pos = -1, bool = false);
    void Anyade_Popup(const char* title, const TVectorComandas& submenu, TComandasVarnoGPS id = -1);
    void Anyade_Submenu_Sort(const TCampos& fields);          // "sort by", with a command for each field
    void Anyade(const TVectorComandas& other, bool submenu);  // false: its entries one by one
    // The same, with what `e` puts in place of entries whose parameter holds "+menu+" or "+submenu+".
    void Anyade(const TVectorComandas& other, const TElementoGPS* e);
    void Anyade_Vector_Copia(const TVectorComandas& other) { Anyade(other, false); }
    using VectorP<TItemComanda>::Anyade;

    int Busca(TComandasVarnoGPS id) const;        // the first one, or -1
    TComandasVarnoGPS GetComandaDefault() const;  // -1: none
    void SetComandaDefault(TComandasVarnoGPS id);
    void Elimina_Comanda_Propiedades();  // the commands that show properties

    // Files. What can't be read leaves the set as it is; a damaged copy of the user's is put aside.
    bool Lee(DString* error = nullptr);
    bool Guarda(DString* error = nullptr);  // the user's copy
    bool LoadDefault(DString& error);       // the program's own again; the user's copy becomes a backup
    bool SaveAsDefault(DString* error = nullptr);
    bool Lee_Vector_XML(const TStringNomFitx& file, DString& error);
    bool Lee_Vector_XML(TFicheroZKV& f, DString& error);
    bool Guarda_Vector_XML(TFicheroZKV& f, int level = 0) const;
    void Set_EditPolilinea();  // the buttons of the polyline editor
    bool Verifica_Teclas_Ok(DString& notice) const;

private:
    void ReadItems(const TItemXML& menu, DString& error, int level);
    void SaveItems(TItemXML& menu) const;
    friend struct TItemComanda;
};

extern TVectorComandas CjtoComandas_Botones, CjtoComandas_Teclas, CjtoComandas_MovingMap,
    CjtoComandas_Botones3D, CjtoComandas_MenuPpal, CjtoComandas_PanelIzq, CjtoComandas_PopupMap,
    CjtoComandas_PopupTrack, CjtoComandas_PopupWpt, CjtoComandas_Botones2D, CjtoComandas_EditPolilineas,
    CjtoComandas_Menu_Druvel, CjtoComandas_Botones_Druvel, CjtoComandas_Teclas_Druvel;

// Reads all sets of the program, once at its start. Damaged ones are told in `error`, and stay empty.
void LoadCommands(DString& error);
void DeleteCommandGlobals();
