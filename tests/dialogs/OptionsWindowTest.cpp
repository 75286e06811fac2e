/*
 * Opens the options window over a real view and checks that the tree of pages, the panel of
 * properties and the search box follow one another. SetUp loads the language, the datums and the
 * projections before it makes the view, and Abre then opens the window at a page and keeps it in
 * ventana. TearDown takes the window away before the view it was opened with.
 */
#include "dialogs/TForm_Opciones_New.h"

#include "commands/Commands.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/properties/TCFrame_Propiedades.h"
#include "frames/tree/TCFrame_Arbol_Datos.h"
#include "frames/tree/TFrame_Arbol_Datos.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "settings/TConfig.h"
#include "support/WithWindows.h"
#include "vcl/controls/TextControls.h"
#include "view/TVisor_VarnoGPSwx.h"
#include "view/WindowCallbacks.h"
#include "view/options/TCampoConfigRaro.h"
#include "view/options/TConfigManager.h"

class OptionsWindow : public WithWindows {
protected:
    void SetUp() override {
        WithWindows::SetUp();
        const DString own = TStringNomFitx::Ret_Path_AppData();
        // Only the first two folders lie in the build's data. The other four get the one that was
        // read before the call.
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, own, own, own, own);
        DString error;
        ASSERT_TRUE(TIdiomaDef::Init2(0, error)) << error.c_str();
        ASSERT_TRUE(Datums->Lee(error)) << error.c_str();
        ASSERT_TRUE(ListaProyecciones->Init(error)) << error.c_str();
        visor = std::make_unique<TVisor_VarnoGPSwx>();
    }
    void TearDown() override {
        if (ventana) ventana->Destroy();
        // Lets the destruction of the window run its course while the view still exists.
        Wait();
        visor.reset();
        OptionHooks = {};
        ListaProyecciones->Vacia();
        // One test switches to language 1, so the first is chosen again for those that follow.
        TIdiomaDef::Cambia_Idioma(0);
        WithWindows::TearDown();
    }
    void Abre(const char* page) {
        TForm_Opciones_New::Abre(*visor, page);
        ventana = TForm_Opciones_New::OpenOne();
        ASSERT_TRUE(ventana);
        Wait();
    }
    std::string PageName() const { return ventana->properties->GetMainElem()->nombre.c_str(); }
    TConfigManager& Root() { return *visor->GetConfigManagerMain(true); }

    std::unique_ptr<TVisor_VarnoGPSwx> visor;
    TForm_Opciones_New* ventana = nullptr;
};

TEST_F(OptionsWindow, ShowsAndFindsPages) {
    // A name that no page has opens the first page.
    Abre("no such page");
    EXPECT_EQ(PageName(), "General");
    ventana->tree->Selecciona_Elemento(Root().Paginas()[1]);
    EXPECT_EQ(PageName(), "Units");
    ventana->tree->Selecciona_Elemento(Root());  // the first page itself changes nothing
    EXPECT_EQ(PageName(), "Units");
    // Goes on to the next page, from Units at index 1 to Coordinates at index 2, and the focus of
    // the tree goes with it.
    ventana->properties->BotDerClick();
    EXPECT_EQ(PageName(), "Coordinates");
    EXPECT_EQ(ventana->tree->frame->tree.Focused()->iGetData(), &Root().Paginas()[2]);

    ventana->EditSearch->SetValue("  fog ");
    Wait();
    int pages = 0;
    // Counts the pages that still have a node in the tree. The blanks around the searched word
    // don't count.
    for (TConfigManager& p : Root().Paginas()) pages += ventana->tree->Busca_Nodo(&p) != nullptr;
    EXPECT_EQ(pages, 1);
    EXPECT_EQ(PageName(), "3D view");
    ventana->EditSearch->SetValue("");
    Wait();
    EXPECT_TRUE(ventana->tree->Busca_Nodo(&Root().Paginas()[0]));

    // What is asked for is shown, whatever was searched for last.
    ventana->EditSearch->SetValue("fog");
    Wait();
    Abre("folders");
    EXPECT_EQ(PageName(), "Folders");
    EXPECT_EQ(ventana->EditSearch->GetValue(), "");
    EXPECT_TRUE(ventana->properties->GetMainElem()->bits.visible);
    EXPECT_FALSE(ventana->tree->Busca_Nodo(&Root()));
}

TEST_F(OptionsWindow, ReadsTheFoldersAnewWhenTheyChanged) {
    int times = 0;
    // Counts only the command that scans the maps, as closing the window may send others.
    visor->Window().onEjecutaComandaPost = [&](int command, const char*) {
        times += command == CMD_ScanMapIndex;
    };
    Abre(nullptr);
    ventana->Close();
    EXPECT_FALSE(TForm_Opciones_New::OpenOne());
    // The closed window is no longer given by OpenOne, but ventana still points to it, and a
    // command sent there is refused.
    EXPECT_FALSE(ventana->Ejecuta_Comanda(1910, nullptr));
    EXPECT_EQ(times, 0);
    Abre(nullptr);
    const DString before = Config->Directorios.Maps2.Texto.d_str();
    Config->Directorios.Maps2.Texto = "/elsewhere";
    ventana->Close();
    EXPECT_EQ(times, 1);
    Config->Directorios.Maps2.Texto = before;
}

TEST_F(OptionsWindow, FollowsTheLanguage) {
    Abre(nullptr);
    visor->Cambia_Idioma(1);
    // The language comes first, then the texts of the fields, and last the window that shows them.
    Campos_ReTranslate();
    ventana->ReTranslate();
    EXPECT_EQ(ventana->GetTitle(), "Opciones");
    EXPECT_EQ(Root().Paginas()[1].nombre, "Unidades");
    EXPECT_EQ(ventana->properties->table.Items()[0].nombre, "Idioma");
}
