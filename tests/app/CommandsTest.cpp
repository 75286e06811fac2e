/*
 * Exercises the command tables, key texts, stored menus, wxWidgets menus and dockable panels
 * inside the test process, without starting the program itself. The base fixture points file
 * lookup at the build data and at a temporary folder, loads the texts of language 0 and undoes
 * both after each test. A derived fixture adds a wxWidgets that is started once and then shared.
 * The panel tests put stub panels into a real layout manager and read back sizes, dock directions
 * and the number of live panels.
 */
#include "commands/Commands.h"

#include <gtest/gtest.h>
#include <wx/app.h>
#include <wx/frame.h>
#include <wx/init.h>

#include <filesystem>
#include <fstream>

#include "commands/Keys.h"
#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/Menus.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "settings/TConfig.h"

namespace fs = std::filesystem;

// The process number keeps two runs at the same time from deleting each other's folder.
static const fs::path kAppdata = fs::temp_directory_path() / ("comandas-" + std::to_string(getpid()));

class CommandsTest : public testing::Test {
protected:
    void SetUp() override {
        fs::create_directories(kAppdata);
        // The folder must exist by now. What the tests save, such as main.vxml, lands in it and
        // not in the build data.
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, kAppdata.c_str(), kAppdata.c_str(),
                                   kAppdata.c_str(), kAppdata.c_str());
        DString error;
        ASSERT_TRUE(TIdiomaDef::Init2(0, error)) << error.c_str();
    }
    void TearDown() override {
        DeleteCommandGlobals();
        fs::remove_all(kAppdata);
    }
    // An id without a command leaves the text empty, so the result is "" and not an error.
    static std::string Nombre(int id) {
        DString t;
        NomComanda(id, t);
        return t.c_str();
    }
};

TEST_F(CommandsTest, HaveNamesInTheUsersLanguage) {
    EXPECT_EQ(Nombre(101), "Zoom in");
    EXPECT_EQ(Nombre(119), "Zoom 200%");
    EXPECT_EQ(Nombre(856), "Insert a waypoint into the route here");
    EXPECT_EQ(Nombre(100), "");  // there is no such command
    TListaTodasComandas all;
    all.Set_Comandas(TC_MainMenu);
    EXPECT_GT(all.size(), 300u);
    std::map<int, std::string> inEnglish;
    // Taken before the language changes, so that the loop after the switch back can show that each
    // name returns exactly.
    for (const int id : all) inEnglish[id] = Nombre(id);
    TIdiomaDef::Cambia_Idioma(1);
    EXPECT_EQ(Nombre(101), "Acercar");
    for (const int id : all) EXPECT_NE(Nombre(id), "") << id;
    TIdiomaDef::Cambia_Idioma(0);
    for (const auto& [id, nombre] : inEnglish) EXPECT_EQ(Nombre(id), nombre);
    all.SortAlpha();
    EXPECT_EQ(Nombre(all.front())[0], '-');
    EXPECT_TRUE(ComandaRepetitiva(101));
    EXPECT_FALSE(ComandaRepetitiva(104));
}

TEST_F(CommandsTest, KeysReadBackAsTheyAreWritten) {
    // The low byte holds the key and the high bits the modifiers. Ctrl+O is 0x4000 | 79 = 16463,
    // and 0xE000 is Ctrl, Alt and Shift together. Each pair is checked in both directions, so a
    // text here must be the very spelling that Texto gives.
    const std::pair<const char*, int> cases[] = {
        {"Ctrl+O", 0x4000 | 'O'}, {"Ctrl+Alt+Shift+F5", 0xE000 | 116},
        {"Delete", 46},           {"Ctrl+Plus", 0x4000 | 187},
        {"VK_APP1", 193},         {"7", '7'}};
    for (const auto& [texto, key] : cases) {
        EXPECT_EQ(keycode::Lee(texto), key);
        EXPECT_EQ(keycode::Texto(key), texto);
    }
    // Zero means that the text names no key: a function key out of range, a modifier with nothing
    // after it, a lower-case letter or an unknown modifier.
    for (const char* texto : {"", "F0", "F25", "Ctrl+", "o", "Hyper+X"}) EXPECT_EQ(keycode::Lee(texto), 0);
}

TEST_F(CommandsTest, TheUsersMenusWinUntilTheyAreReset) {
    DString error;
    LoadCommands(error);
    EXPECT_EQ(error, "");
    TVectorComandas& menu = *GetVectorComandas_porTipo(TC_MainMenu);
    // The temporary folder has no menu of the user yet, so this is the size of the default menu,
    // which LoadDefault must bring back at the end.
    const int theirs = menu.Numero();
    EXPECT_GE(theirs, 5);

    menu.Vacia();
    TVectorComandas sub;
    // The ampersand and the quotes have a meaning in XML, so they come back whole only if writing
    // and reading agree on how to escape them.
    sub.Anyade_Comanda(101, true, "Nearer & \"nearest\"", "x=1", "a.png");
    sub[0].key = keycode::Lee("Ctrl+F2");
    sub[0].version = 75;
    menu.Anyade_Popup("Mine", sub);
    ASSERT_TRUE(menu.Guarda(&error)) << error.c_str();
    // Emptied again, so that whatever Lee finds can only come from the saved file.
    menu.Vacia();
    ASSERT_TRUE(menu.Lee());
    ASSERT_EQ(menu.Numero(), 1);
    const TItemComanda& item = (*menu[0].submenu)[0];
    EXPECT_EQ(item.nombre, "Nearer & \"nearest\"");
    EXPECT_EQ(item.param, "x=1");
    EXPECT_EQ(item.icono, "a.png");
    EXPECT_EQ(keycode::Texto(item.key), "Ctrl+F2");
    EXPECT_EQ(item.version, 75);
    EXPECT_TRUE(item.defecto);

    // Going back to the defaults sets the user's file aside under a .BAK name instead of deleting
    // it.
    ASSERT_TRUE(menu.LoadDefault(error)) << error.c_str();
    EXPECT_EQ(menu.Numero(), theirs);
    EXPECT_TRUE(fs::exists(kAppdata / "main.vxml.BAK"));
    EXPECT_FALSE(fs::exists(kAppdata / "main.vxml"));
}

// The toolkit without any window on the screen.
class WithToolkit : public CommandsTest {
protected:
    // The static constant runs its initialiser in the first test only; later tests reuse the
    // toolkit and just check that it had started. The application object is set first, because
    // wxEntryStart uses the one it finds.
    void SetUp() override {
        CommandsTest::SetUp();
        static const bool kStarted = [] {
            wxApp::SetInstance(new wxApp);
            int argc = 0;
            return wxEntryStart(argc, static_cast<char**>(nullptr));
        }();
        ASSERT_TRUE(kStarted);
    }
};

TEST_F(WithToolkit, MenusShowWhatCanBeDone) {
    TVectorComandas commands, vacio;
    // Id 10 is a separator. The one at the start and the one at the end must vanish and the two in
    // a row must become one, which leaves two "---" in the expected text.
    for (const int id : {10, 101, 10, 10, 107, 10}) commands.Anyade_Comanda(id);
    commands.Anyade_Popup("Empty", vacio);
    commands.Anyade_Comanda(102, false, "R&B", "param");
    commands.Anyade_Comanda(10);
    // Command 101 gets 0 and so appears disabled, 107 is enabled and ticked, and 102 is only
    // enabled.
    TMenuVarnoGPSCreator::Estado = [](int id, const char*) {
        return id == 107 ? CommandActive | CommandTicked : id == 102 ? CommandActive : 0;
    };
    TMenuVarnoGPSCreator creator;
    wxMenu menu;
    creator.FillMenu(menu, commands);
    creator.Actualiza(menu);
    std::string viewHeight;
    for (const wxMenuItem* item : menu.GetMenuItems()) {
        // The label is read without mnemonics, so "R&B" appears whole only if its ampersand was
        // escaped when the menu was filled.
        viewHeight += item->IsSeparator() ? "---" : item->GetItemLabelText().utf8_string();
        viewHeight += item->IsSeparator() || item->IsEnabled() ? "" : " off";
        viewHeight += item->IsCheckable() && item->IsChecked() ? " ticked;" : ";";
    }
    EXPECT_EQ(viewHeight, "Zoom in off;---;Show hints on the map ticked;---;Empty off;R&B;");
    // Position 5 counts the separators too: Zoom in is 0, the hints are 2, Empty is 4 and R&B is
    // 5.
    const auto* entry = creator.Busca(menu.FindItemByPosition(5)->GetId());
    ASSERT_TRUE(entry);
    EXPECT_EQ(entry->id, 102);
    EXPECT_EQ(entry->param, "param");
    EXPECT_FALSE(creator.Busca(wxID_OPEN));
    // The callback is static and would otherwise stay in force for later tests.
    TMenuVarnoGPSCreator::Estado = nullptr;
}

namespace {

// A panel whose place, height and willingness to close are set by the test. It counts its living
// instances, which shows whether a manager destroys the panels it refuses or closes.
class TestPanel : public TFrameFlotante {
public:
    explicit TestPanel(int place, bool cede = true, int height = 200)
        : place_(place), cede_(cede), height_(height) {
        aliveOnes++;
    }
    ~TestPanel() override { aliveOnes--; }
    void Construct() override {}
    void GetTitle(DString& t) override { t = "Panel"; }
    int GetDefaultPos() override { return place_; }
    void GetRecomendedSizes(int& width, int& height) override { width = 300, height = height_; }
    bool QueryClose() override { return cede_; }
    bool Ejecuta_Comanda(int id, const char*) override { return id == 3510; }
    static inline int aliveOnes = 0;

private:
    int place_;
    bool cede_;
    int height_;
};

}  // namespace

TEST_F(WithToolkit, ADockHasRoomForEachPanelThatSharesIt) {
    constexpr int kBelow = 1, kLow = 60, kHigh = 240;
    auto* ventana = new wxFrame(nullptr, wxID_ANY, "Panels", wxDefaultPosition, wxSize(900, 700));
    ventana->Show();
    const auto hasSize = [](const wxWindow& window, int height) {
        // Up to 500 rounds of 10 ms, about five seconds; yielding lets the pending size events
        // run.
        for (int tries = 0; tries < 500 && window.GetSize().y < height; tries++) wxMilliSleep(10), wxYield();
        return window.GetSize().y >= height;
    };
    ASSERT_TRUE(hasSize(*ventana, 2 * kHigh));
    {
        TGestorFormsPpal frames(*ventana);
        frames.SetCentre(new TestPanel(0));
        ASSERT_TRUE(frames.Muestra_Frame(new TestPanel(kBelow, true, kLow), 223));
        ASSERT_TRUE(hasSize(*frames.Busca(223), 1));
        const TFrameFlotante& low = *frames.Busca(223);
        // The height of the dock while the low panel has it alone, to which it must return once
        // the high one is closed.
        const int height = low.GetSize().y;
        ASSERT_TRUE(frames.Muestra_Frame(new TestPanel(kBelow, true, kHigh), 2448));
        ASSERT_TRUE(hasSize(*frames.Busca(2448), kHigh));
        EXPECT_EQ(frames.Busca(2448)->GetSize().y, kHigh);
        // Both panels share one dock, so the low one is stretched from its 60 to the 240 of its
        // neighbour.
        EXPECT_EQ(low.GetSize().y, kHigh);
        frames.Busca(2448)->SetFocus();
        EXPECT_TRUE(frames.Cierra_Frame_new(frames.Busca(2448)));
        EXPECT_EQ(low.GetSize().y, height);
        EXPECT_EQ(wxWindow::FindFocus(), frames.Centro());  // else no key would reach the window
    }
    delete ventana;
}

TEST_F(WithToolkit, PanelsComeBackWhereTheyWere) {
    Config->Init();
    auto* ventana = new wxFrame(nullptr, wxID_ANY, "Panels", wxDefaultPosition, wxSize(900, 700));
    {
        TGestorFormsPpal frames(*ventana);
        frames.SetCentre(new TestPanel(0));
        // Nothing is saved yet, so the callback must not run at all.
        EXPECT_FALSE(frames.ReadLayout([](int) { FAIL(); }));  // the first start
        ASSERT_TRUE(frames.Muestra_Frame(new TestPanel(2), 223));
        ASSERT_TRUE(frames.Muestra_Frame(new TestPanel(4), 164));
        ASSERT_TRUE(frames.Muestra_Frame(new TestPanel(0, false), 2448));
        EXPECT_FALSE(frames.Set_Frame_Inferior_new(new TestPanel(0)));  // the one below stays
        // The centre, 223, 164 and 2448 are alive; the refused fifth panel must have been
        // destroyed.
        EXPECT_EQ(TestPanel::aliveOnes, 4);
        EXPECT_TRUE(frames.Ejecuta_Comanda(3510, nullptr));
        EXPECT_FALSE(frames.Ejecuta_Comanda(101, nullptr));

        wxAuiManager& aui = frames.Aui();
        aui.GetPane(frames.Busca(223)).Float().FloatingPosition(333, 222);
        aui.GetPane(frames.Busca(164)).Top();
        aui.Update();
        EXPECT_TRUE(frames.Cierra_Frame_new(frames.Busca(164)));
        EXPECT_FALSE(frames.Busca(164));
        // The panel asks for place 4 again but must come up at the top, where it was when it was
        // closed.
        frames.Muestra_Frame(new TestPanel(4), 164);
        EXPECT_EQ(aui.GetPane(frames.Busca(164)).dock_direction, wxAUI_DOCK_TOP);
        frames.SaveLayout();
    }
    {
        TGestorFormsPpal frames(*ventana);
        frames.SetCentre(new TestPanel(0));
        std::vector<int> open;
        EXPECT_TRUE(frames.ReadLayout([&](int command) {
            open.push_back(command);
            // Each panel asks for place 3, so the positions checked below can only come from the
            // saved layout.
            frames.Muestra_Frame(new TestPanel(3), command);
        }));
        EXPECT_EQ(open.size(), 3u);
        wxAuiManager& aui = frames.Aui();
        EXPECT_TRUE(aui.GetPane(frames.Busca(223)).IsFloating());
        EXPECT_EQ(aui.GetPane(frames.Busca(223)).floating_pos, wxPoint(333, 222));
        EXPECT_EQ(aui.GetPane(frames.Busca(164)).dock_direction, wxAUI_DOCK_TOP);
        EXPECT_EQ(aui.GetPane(frames.Busca(2448)).dock_direction, wxAUI_DOCK_BOTTOM);
        EXPECT_EQ(aui.GetPane(frames.Centro()).dock_direction, wxAUI_DOCK_CENTER);
    }
    delete ventana;
    EXPECT_EQ(TestPanel::aliveOnes, 0);
}
