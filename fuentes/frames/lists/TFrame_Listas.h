#pragma once
#include "frames/lists/TFrameListasDatos.h"
#include "vcl/forms/Forms.h"

class TBalizas;
class TButton;
class TButtonGlobs;
class TFrame_Buscar_String;
class TFrame_Lista_Elementos;
class TLabel;
class TPanel;
class TProgressBar;

// The content of the list panel: title, table, the buttons of its kind or the find bar, and the count of
// rows.
//
// It keeps the list's long work going, runs the commands that act on the rows, and leaves the others to the
// view.
class TFrame_Listas : public TFrame {
public:
    TFrame_Listas(TControl* parent, TFrameListasDatos& list);
    void DeclareControls() override;

    // `fields` and `title` may be null: those of the kind.
    void Activa(TElementoGPS& element, TVisor_VarnoGPS& view, ListKind kind, const TCampos* fields,
                const char* title);
    void Follow();  // shows the list as it is now, and goes on with its work
    void Actu_Titulo();
    void EnableButtons();
    void Traduce_Todo();
    bool IsAsking() const;  // it waits for the user: it mustn't be deleted now
    bool HasFocusInside() const;
    std::function<void()> onElementGone;

    // ---- Commands (ListCommands.cpp)
    int GetCommandState(int command) const;  // as TFrameFlotante's
    bool Ejecuta_Comanda(int command);       // true: it was the list's own
    void Ejecuta_Comanda_Ppal(int command);  // the list's own, or else the view's on the selected rows

    TFrame_Lista_Elementos* table = nullptr;
    TFrame_Buscar_String* findBar = nullptr;
    TLabel *LabelSup = nullptr, *StatusBarListas = nullptr;

private:
    void Panel2Resize(TvclObject*);
    void TimerFollowTimer(TvclObject*);
    void BotCancelClick(TvclObject*) { list_.CancelWork(), Follow(); }
    void EvClickPopupMenu(TvclObject* button);
    void ShowOtherButtons(TvclObject*);
    void GoOnWorking(void*);
    void Actu_Botones();
    void Actu_Status_Bar();
    wxSize SizeOfButtons(bool wide) const;
    int PlaceButtons(const wxSize& room, bool wide);  // answers the width or height that they take
    void ShowContextMenu(const TPointIG& p, bool onHeader);

    void Click_Command_EditPol_Buscar_DBF();
    void BuscarCerrar();
    VectorS<DString> ColumnNames() const;

    bool IsOwnCommand(int command) const;
    void RunOwnCommand(int command);
    void Seleccionar_Campos();
    void ExportarWEB();
    void ImportWaypoints();
    void ExportWaypoints();
    bool CreaBalizasSelect(TBalizas& file) const;
    bool CopyRoadbookRow();
    void DeleteRoadbookRows(bool onlyCopied);

    struct Button {
        TButtonGlobs* control;
        wxString text;  // whole; the button may be too narrow for it
        ListButton::Target target;
    };
    TFrameListasDatos& list_;
    TPanel *Panel2 = nullptr, *PanelBots1 = nullptr, *PanelBots2 = nullptr;
    TProgressBar* ProgressBarWork = nullptr;
    TLabel* BotCancel = nullptr;
    std::vector<Button> buttons_;
    TButton* more_ = nullptr;  // stands for those that have no room
    DString title_;
    int asking_ = 0;
    bool working_ = false;  // its next slice is posted
};
