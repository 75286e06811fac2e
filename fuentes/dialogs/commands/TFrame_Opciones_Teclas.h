#pragma once
#include <wx/imaglist.h>

#include <map>

#include "commands/Commands.h"
#include "vcl/forms/Forms.h"

class TComboBox;
class TEdit;
class TTreeNode;
class TTreeView;

// The editor of menus, toolbars and keys: the commands that there are at the left, one set at the right.
//
// It changes the program's sets in place; `Lee` saves the one that is shown. A kind is an
// ETipoComandasVarnoGPS.
class TFrame_Opciones_Teclas : public TFrame {
public:
    static constexpr int kAllKinds = -1;  // the user chooses the set

    // As a dialog. True: the window's menus and toolbars are to be built anew.
    static bool Ejecuta(int kind);

    TFrame_Opciones_Teclas(TControl* parent, int kind, bool& changed);
    ~TFrame_Opciones_Teclas() override;
    void DeclareControls() override;

    void Activate();
    void GetNom(DString& title) const;
    void Lee();

    // The user's actions.
    void BotSeleccionarClick(TvclObject*);
    void BotDeseleccionarClick(TvclObject*);
    void BotSubirClick(TvclObject*);
    void BotBajarClick(TvclObject*);
    void BotLoadDefaultClick(TvclObject*);
    void BotProtoClick(TvclObject*);
    void ComboBoxBotonesChange(TvclObject*);
    void EditBuscarChange(TvclObject*);
    void ListBoxBotonesDblClick(TvclObject*);
    void MenuCrearSubmenuClick(TvclObject*);
    void MenuCambiarNombreClick(TvclObject*);
    void ListBoxDisponiblesEndDrag(TvclObject*, TvclObject* target, int x, int y);
    void TreeViewBotonesEndDrag(TvclObject*, TvclObject* target, int x, int y);
    void MoveItem(TTreeNode* dragged, TTreeNode* target);  // a null target: to the end

    // Those of the prototype mode (DeveloperActions.cpp).
    void MenuDefaultClick(TvclObject*);
    void MenuSetNovedadVersionClick(TvclObject*);
    void MenuParamsClick(TvclObject*);
    void MenuIconoClick(TvclObject*);
    void MenuCambiarIdClick(TvclObject*);
    void MenuCopiarClick(TvclObject*);
    void MenuPegarClick(TvclObject*);
    void MenuExportXMLClick(TvclObject*);
    void MenuImportXMLClick(TvclObject*);
    void BotSetThisAsDefaultClick(TvclObject*);
    void MenuSetDefaultOnlyThisClick(TvclObject*);
    void MenuConvert_vgd_xmlClick(TvclObject*);

    TTreeView *TreeViewDisponibles = nullptr, *TreeViewBotones = nullptr;
    TEdit* EditBuscar = nullptr;
    TComboBox* ComboBoxBotones = nullptr;

private:
    struct Position {
        TVectorComandas* list = nullptr;  // null: none
        int index = -1;                   // -1: at the end
    };

    bool HoldsKeys() const { return kind_ == TC_Keys || kind_ == TC_DruvelKeys; }
    bool HoldsMenus() const;
    void ShowKind(int kind);
    void Actu_Disponibles();
    void Actu_Lista_Botones(const TItemComanda* selected);
    void Anyade_SubComandas(TVectorComandas& list, TTreeNode* parent, const TItemComanda* selected);
    void Actu_PopupMenu();
    void Verifica_Teclas_Ok();
    int IconOf(int command, const DString& file);
    void ListBoxBotonesContextPopup(TvclObject*, const TPointIG& point, bool& handled);

    TItemComanda* GetSelectedItem() const;
    // `into`: the start of its submenu, for a node that can have one.
    Position GetVecComandasPos(TTreeNode* node, bool into);
    void Selecciona_Item(TTreeNode* command, Position position);
    bool AskKey(TItemComanda& item, const TVectorComandas& others);
    void Shift(int step);
    void Changed(const TItemComanda* selected);  // marks the set, and shows it
    void SetModificado();
    void AskNumber(const char* question, int TItemComanda::*member);

    bool& changed_;
    const bool allKinds_;
    int kind_;
    TVectorComandas* set_ = nullptr;  // from Activate on
    std::vector<int> kinds_;          // of the chooser
    TTreeNode* dragged_ = nullptr;
    wxImageList icons_;
    std::map<int, int> iconOfCell_;
};
