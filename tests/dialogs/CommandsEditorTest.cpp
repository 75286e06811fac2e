/*
 * Tests the editor for buttons, menus and keys by calling its handlers and then reading the
 * command set behind it. `Open` loads the commands, fills the chosen set and builds the editor
 * over it, so it comes first in each test of the fixture. Changes show in the set at once, while
 * `Lee` is needed before they can be read back from where they are kept. Dialogs are answered by
 * actions registered beforehand.
 */
#include <fstream>

#include "base/System.h"
#include "commands/Keys.h"
#include "dialogs/TForm_InputDialog.h"
#include "dialogs/TForm_Show_Frame.h"
#include "dialogs/commands/TForm_Seleccionar_Tecla.h"
#include "dialogs/commands/TFrame_Opciones_Teclas.h"
#include "frames/shell/Menus.h"
#include "support/WithForms.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/THotKey.h"
#include "vcl/input/KeyCodes.h"
#include "vcl/lists/TreeView.h"

namespace {

using testing::ElementsAre;

class CommandsEditor : public WithForms {
protected:
    void Open(int kind, std::initializer_list<int> commands) {
        DString error;
        LoadCommands(error);
        // This comes after loading, and the set is emptied, so that a test starts with just its
        // own commands.
        set = GetVectorComandas_porTipo(kind);
        set->Vacia();
        for (const int command : commands) set->Anyade_Comanda(command);
        host = std::make_unique<TForm_Show_Frame>();
        // The editor belongs to its host window and goes with it, so it is never deleted here. It
        // reports edits through `changed`.
        editor = new TFrame_Opciones_Teclas(host.get(), kind, changed);
        editor->Activate();
    }
    void TearDown() override {
        // The windows must be gone before the base class takes down what they rely on.
        host.reset();
        WithForms::TearDown();
    }

    static TTreeNode* Row(TTreeView* tree, int row) {
        wxTreeItemIdValue cookie;
        // Counts only top-level rows, and the row must exist.
        wxTreeItemId item = tree->GetFirstChild(tree->GetRootItem(), cookie);
        while (row--) item = tree->GetNextSibling(item);
        return tree->GetTreeNodeWX(item);
    }
    void Add(int command) {
        // Searching for the number brings the command to the first row, which is then chosen.
        editor->EditBuscar->SetValue(std::to_string(command));
        editor->TreeViewDisponibles->Selected = Row(editor->TreeViewDisponibles, 0);
        editor->BotSeleccionarClick(nullptr);
    }
    // Lists the top level only: a submenu shows as -1, without what it holds.
    static std::vector<int> Ids(const TVectorComandas& list) {
        std::vector<int> ids;
        for (const TItemComanda& item : list) ids.push_back(item.id);
        return ids;
    }

    std::unique_ptr<TForm_Show_Frame> host;
    TFrame_Opciones_Teclas* editor = nullptr;
    TVectorComandas* set = nullptr;
    bool changed = false;
};

TEST(KeyText, NamesEveryKey) {
    using namespace keycode;
    // The names of the modifiers come in a fixed order, however the flags are combined. A key
    // without a name of its own falls back to that of its code.
    const std::pair<int, const char*> cases[] = {{Ctrl | Shift | F5, "Shift+Ctrl+F5"},
                                                 {Alt | Ctrl | 'A', "Ctrl+Alt+A"},
                                                 {Left, "Left"},
                                                 {Delete, "Delete"},
                                                 {Return, "Return"},
                                                 {App1, "VK_APP1"}};
    for (const auto& [key, text] : cases) EXPECT_STREQ(ShortCutToText(key), text);
}

TEST_F(CommandsEditor, ItsButtonsAreGreyWhileNothingIsChosen) {
    Open(TC_Buttons, {CMD_ZoomIn});
    const auto lit = [&](const char* name) {
        auto* const button = editor->GetVCL_control<TButton>(name);
        // wxWidgets refreshes the enabled state when idle, and no event loop runs here, so it is
        // asked for.
        button->UpdateWindowUI();
        return button->IsEnabled();
    };
    EXPECT_FALSE(lit("BotSeleccionar"));
    EXPECT_FALSE(lit("BotDeseleccionar"));
    editor->TreeViewDisponibles->Selected = Row(editor->TreeViewDisponibles, 0);
    editor->TreeViewBotones->Selected = Row(editor->TreeViewBotones, 0);
    EXPECT_TRUE(lit("BotSeleccionar"));
    EXPECT_TRUE(lit("BotDeseleccionar"));
    EXPECT_FALSE(lit("BotSubir"));           // it is the first one
    editor->ComboBoxBotonesChange(nullptr);  // what was chosen may be meant for another set
    EXPECT_TRUE(lit("BotSeleccionar"));
    EXPECT_FALSE(lit("BotDeseleccionar"));
}

TEST_F(CommandsEditor, AddsMovesAndRemoves) {
    Open(TC_Buttons, {CMD_ZoomIn, CMD_ZoomOut});
    editor->TreeViewBotones->Selected = Row(editor->TreeViewBotones, 0);
    editor->BotSubirClick(nullptr);
    // Moving the first row up does nothing, and mustn't count as a change either.
    EXPECT_FALSE(changed);
    Add(CMD_Print);
    Add(CMD_Print);
    EXPECT_THAT(messages, ElementsAre("This command was already selected."));
    editor->BotBajarClick(nullptr);
    // Print ends up second after one step down: it had gone in before the chosen ZoomIn and become
    // the chosen row itself.
    EXPECT_THAT(Ids(*set), ElementsAre(CMD_ZoomIn, CMD_Print, CMD_ZoomOut));
    // The moved row stays chosen, so the next click removes ZoomIn.
    editor->MoveItem(Row(editor->TreeViewBotones, 0), Row(editor->TreeViewBotones, 2));
    editor->BotDeseleccionarClick(nullptr);
    // The edits are stored before the set is emptied; reading it again then proves that they were
    // kept.
    editor->Lee();
    set->Vacia();
    set->Lee();
    EXPECT_THAT(Ids(*set), ElementsAre(CMD_Print, CMD_ZoomOut));
    EXPECT_TRUE(changed);

    editor->BotLoadDefaultClick(nullptr);
    editor->Lee();
    set->Lee();
    EXPECT_EQ((*set)[0].id, CMD_OpenFile);
}

TEST_F(CommandsEditor, ASubmenuTakesCommandsButNotItself) {
    Open(TC_MainMenu, {});
    InForm<TForm_InputDialog>([](auto& form) { form.EditRespuesta->Text = "Mine", Press(form, "BotOk"); });
    editor->MenuCrearSubmenuClick(nullptr);
    Add(CMD_Print);
    // The chosen row lies inside the submenu, so this would put the submenu into itself. It must
    // be refused, or the branch would be cut off from the menu.
    editor->MoveItem(Row(editor->TreeViewBotones, 0), editor->TreeViewBotones->Selected);
    ASSERT_THAT(Ids(*set), ElementsAre(-1));
    EXPECT_THAT(Ids(*(*set)[0].submenu), ElementsAre(CMD_Print));
}

TEST_F(CommandsEditor, ACommandBesideTheMenusHasAMenuToo) {
    Open(TC_MainMenu, {});
    wxMenuBar bar;
    // A menu bar can hold only menus, so a lone command at the top level has to be given one.
    TMenuVarnoGPSCreator menus(27000);
    menus.CreateMenuBar(bar, *set, CjtoComandas_Teclas);
    EXPECT_EQ(bar.GetMenuCount(), 0u);
    Add(CMD_Print);
    menus.CreateMenuBar(bar, *set, CjtoComandas_Teclas);
    ASSERT_EQ(bar.GetMenuCount(), 1u);
    EXPECT_EQ(bar.GetMenu(0)->GetMenuItemCount(), 1u);
}

TEST_F(CommandsEditor, AKeyIsPressedAndMustBeFree) {
    Open(TC_Keys, {CMD_ZoomIn});
    (*set)[0].key = keycode::F5;
    // Registered before `Add`, whose click opens this dialog. F5 already belongs to ZoomIn, so the
    // first OK gives a message and leaves the dialog open for another key.
    InForm<TForm_Seleccionar_Tecla>([](auto& form) {
        form.HotKeyTecla->HotKey = keycode::F5;
        Press(form, "BotOk");
        // The key arrives as an event, as from the keyboard, and so also tests how the control
        // reads it.
        wxKeyEvent press(wxEVT_CHAR_HOOK);
        press.m_keyCode = WXK_LEFT;
        press.SetControlDown(true);
        form.HotKeyTecla->HandleWindowEvent(press);
        EXPECT_EQ(TextOf(form.HotKeyTecla), "Ctrl+Left");
        Press(form, "BotOk");
    });
    Add(CMD_Print);
    EXPECT_THAT(messages, ElementsAre("This key is in use.\nZoom in"));
    EXPECT_EQ((*set)[1].key, int(keycode::Ctrl) | keycode::Left);
}

TEST_F(CommandsEditor, ImportsAndPastesOnlyWhatIsSound) {
    Open(TC_MainMenu, {CMD_Print});
    std::string endless = "<Menu>";
    // Wraps the text from the inside out, and the closing tags match. This is sound XML with 1001
    // elements inside one another, so only its depth can be the reason to refuse it.
    for (int i = 0; i < 500; i++) endless = "<Menu><Item>" + endless;
    endless += "</Menu>";
    for (int i = 0; i < 500; i++) endless += "</Item></Menu>";
    for (const std::string& bad : {std::string("<Menu><Item id="), std::string("<gpx/>"), endless}) {
        // The stream is a temporary, so the file is closed and complete before the import reads
        // it.
        std::ofstream(folder + "main.vxml.xml") << bad;
        editor->MenuImportXMLClick(nullptr);
        Clipboard_SetTextBuf(bad.c_str());
        editor->MenuPegarClick(nullptr);
    }
    // Three bad texts, each imported and pasted, give six messages.
    EXPECT_EQ(messages.size(), 6u);
    EXPECT_FALSE(changed);

    std::ofstream(folder + "main.vxml.xml") << "<Menu><Item id='77777'/></Menu>";
    editor->MenuImportXMLClick(nullptr);
    EXPECT_TRUE(set->modificado);
    editor->TreeViewBotones->Selected = Row(editor->TreeViewBotones, 0);
    // Copying must replace the bad text that is still on the clipboard.
    editor->MenuCopiarClick(nullptr);
    editor->MenuPegarClick(nullptr);
    // Print is gone, so the import replaced the set, while the paste added to it.
    EXPECT_THAT(Ids(*set), ElementsAre(77777, 77777));
}

}  // namespace
