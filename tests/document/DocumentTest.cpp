#include <gtest/gtest.h>

#include "base/CarefulQuestion.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS_PC.h"
#include "document/TLoadedElements.h"
#include "document/TPerfil.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "support/TestElement.h"
#include "support/WithSettings.h"

namespace {

class DocumentTest : public WithSettings {
protected:
    std::unique_ptr<TestElement> tree;
    std::unique_ptr<TDatos_VarnoGPS_PC> datos;

    void SetUp() override {
        WithSettings::SetUp();
        std::filesystem::copy(BUILD_DATA "/idioma.def", WithFolders::datos / "idioma.def");
        DString error;
        ASSERT_TRUE(PtrIdiomaDef->Init2(0, error));
        tree = std::make_unique<TestElement>("tree");
        datos = std::make_unique<TDatos_VarnoGPS_PC>(tree.get());
    }
    void TearDown() override {
        tree.reset();  // as the map view, it ends first
        datos.reset();
        WithSettings::TearDown();
    }

    TestElement& Collection(const char* nom, TTipoObjetoGPS node, TTipoObjetoGPS tipo,
                            DocumentCollection::InTree inTree = DocumentCollection::CHILDREN) {
        auto* e = new TestElement(nom, &datos->Loaded(), node);
        DocumentCollection c;
        c.node.reset(e);
        c.tipos = {tipo};
        c.add = [e](TElementoGPS& hijo, DString& error) {
            TParamsInsertaHijo p;
            return e->Inserta_Hijo(hijo, p, error);
        };
        c.isEmpty = [e] { return !e->hijos.Numero(); };
        c.memoria = [e] { return size_t(e->hijos.Numero()) * 10; };
        c.texto = TIdiomaDefGPS::Menu(614);
        c.tree = inTree;
        datos->AddCollection(std::move(c));
        return *e;
    }
    std::string ChildNodes() {
        VectorP<TElementoGPS> lista(10, 10, false);
        const int n = datos->Loaded().ObtenHijos_Adv(lista, nullptr);
        EXPECT_EQ(n, lista.Numero());
        std::string t;
        for (TElementoGPS& e : lista) t += e.nombre.c_str() + std::string(" ");
        return t;
    }
};

TEST_F(DocumentTest, KeepsEachKindInItsCollection) {
    datos->Init_Nombres();
    EXPECT_TRUE(datos->DatosVacio());
    EXPECT_EQ(ChildNodes(), "");
    EXPECT_FLOAT_EQ(Config->PickTolerancePixels, 15);
    TestElement& maps = Collection("polars", OBJ_Other, OBJ_Polar);
    Collection("fleet", OBJ_Fleet, OBJ_Mobile, DocumentCollection::ALONE);
    Collection("texts", OBJ_Other, OBJ_TextFile, DocumentCollection::NO);
    TestElement& tracks = Collection("friends", OBJ_Friends, OBJ_Friend);
    const size_t memoria = datos->Memoria_Usada();
    DString error;
    EXPECT_FALSE(datos->Anyade_Objeto(nullptr, error));
    for (const auto& [n, tipo] :
         {std::pair{"t1", OBJ_Friend}, {"m1", OBJ_Polar}, {"d1", OBJ_TextFile}, {"t2", OBJ_Friend}})
        EXPECT_TRUE(datos->Anyade_Objeto(new TestElement(n, nullptr, tipo), error));
    TestElement photo("f", nullptr, OBJ_Photo);
    EXPECT_FALSE(datos->Anyade_Objeto(&photo, error));
    EXPECT_FALSE(datos->DatosVacio());
    EXPECT_EQ(datos->Memoria_Usada(), memoria + 40);

    EXPECT_EQ(ChildNodes(), "m1 t1 t2 ");
    DString nothing;
    datos->Anyade_Objeto(new TestElement("me", nullptr, OBJ_Mobile), nothing);
    EXPECT_EQ(ChildNodes(), "m1 t1 t2 fleet ");
    Config->Vistas.Tree_Open_Branched = true;
    EXPECT_EQ(ChildNodes(), "Maps Tracks Waypoints Routes Workspaces polars friends fleet ");
    for (const bool grouped : {true, false}) {
        Config->Vistas.Tree_Open_Branched = grouped;
        tracks.Modifica_Visible(false);
        datos->ShowUnlistedKinds();
        EXPECT_EQ(tracks.bits.visible, !grouped);
    }

    EXPECT_TRUE(datos->Verifica_Objeto(&tracks.hijos[0]));
    EXPECT_TRUE(datos->Verifica_Objeto(&maps));
    EXPECT_FALSE(datos->Verifica_Objeto(&photo));
    EXPECT_FALSE(datos->Verifica_Objeto(nullptr));
    datos->lent = &photo;
    EXPECT_TRUE(datos->Verifica_Objeto(&photo));
}

TEST_F(DocumentTest, NothingIsToldToTheDead) {
    // Elements tell their parent when they die: each node's parent ends before it here.
    TestElement& one = Collection("1", OBJ_TrackSet, OBJ_Track);
    one.Anyade("t", OBJ_Track);
    one.SetPadre(tree.get());
    datos->Loaded().SetPadre(tree.get());
    auto* provisional = new TestElement("p", tree.get());
    datos->placeholders.Anyade(provisional);
    datos->garbage.Push(*new TestElement("b"));
    tree.reset();
    datos.reset();
}

TEST_F(DocumentTest, FactoryKnowsTheSelection) {
    TestElement padre;
    const std::unique_ptr<TElementoGPS> e(TDatos_VarnoGPS::CreaElementoGPS(OBJ_Multiple, &padre));
    ASSERT_TRUE(e);
    EXPECT_EQ(e->Tipo(), OBJ_Multiple);
    EXPECT_EQ(e->padre, nullptr);
    EXPECT_EQ(TDatos_VarnoGPS::CreaElementoGPS(TTipoObjetoGPS(4), &padre), nullptr);
}

TEST_F(DocumentTest, AnswersItsFields) {
    const auto campo = [&](int n) {
        TValCampo v;
        TParamsRetValCampo p{};
        if (!datos->Retorna_Val_Campo_Global2(TEnumCampo(n), v, p)) return std::string("no");
        return std::string(v.texto.c_str()) + "|" + std::to_string(int(v.valor));
    };
    EXPECT_EQ(campo(218), "--|-1");
    EXPECT_EQ(campo(1502), "100.0%|1");
    EXPECT_TRUE(campo(2209).find(" KB|") != std::string::npos);
    EXPECT_EQ(campo(80), "|0");
    EXPECT_EQ(campo(22), "no");
    EXPECT_EQ(campo(19), "|0");
    datos->raton.SetDegrees(2, 41);
    EXPECT_NE(campo(0), "|0");
}

TEST_F(DocumentTest, AWorkspaceKeepsAddressesAndAccentsButNoPassword) {
    TPerfil stored, read;
    DString error;
    const std::string addresses[] = {"http://a.org/b@c.trk", "https://a.org/d.trk", "FTP1:/Mine/phone.trk"};
    for (const std::string& name : addresses) stored.tracks.emplace_back().name = name.c_str();
    stored.tracks.emplace_back().name = "http://ana:sesame@a.org/e.trk";
    const DString filter = stored.tracks[0].filter = "LANES = 2 & \"A\" < 3";
    const TStringNomFitx file = (raiz / "a.cjt").c_str();
    ASSERT_TRUE(stored.GravateComo(file, error) && read.Abre(file, error)) << error.c_str();
    ASSERT_EQ(read.tracks.size(), std::size(addresses));
    for (size_t i = 0; i < std::size(addresses); i++) EXPECT_EQ(read.tracks[i].name, addresses[i].c_str());
    EXPECT_EQ(read.tracks[0].filter, filter);
    std::ofstream(file.c_str()) << "VOID\r\n2\r\nH\xF6he.trk\r\nB\xC3\xA4r.trk\r\n0\r\n";
    ASSERT_TRUE(read.Abre(file, error)) << error.c_str();
    EXPECT_STREQ(read.tracks[0].name, "Höhe.trk") << "of an earlier edition";
    EXPECT_STREQ(read.tracks[1].name, "Bär.trk");
}

TEST_F(DocumentTest, AWorkspaceMovesWithItsFolderAndTheFilesThere) {
    TPerfil stored, read;
    DString error;
    PutFile(raiz / "trip/2021-10-30 12:34.gpx", "x"), PutFile(raiz / "home/a.gpx", "x");
    stored.photos.emplace_back().name = (raiz / "trip").c_str();
    stored.tracks.emplace_back().name = (raiz / "trip/2021-10-30 12:34.gpx").c_str();
    stored.tracks.emplace_back().name = (raiz / "home/a.gpx").c_str();
    ASSERT_TRUE(stored.GravateComo((raiz / "trip/a.cjt").c_str(), error)) << error.c_str();
    std::filesystem::rename(raiz / "home/a.gpx", raiz / "trip/a.gpx");  // as if copied for somebody else
    std::filesystem::rename(raiz / "trip", raiz / "moved");
    ASSERT_TRUE(read.Abre((raiz / "moved/a.cjt").c_str(), error)) << error.c_str();
    ASSERT_TRUE(read.photos.size() == 1 && read.tracks.size() == 2);
    EXPECT_EQ(read.photos[0].name.c_str(), raiz / "moved");
    EXPECT_EQ(read.tracks[0].name.c_str(), raiz / "moved/2021-10-30 12:34.gpx");
    EXPECT_EQ(read.tracks[1].name.c_str(), raiz / "moved/a.gpx");
}

TEST_F(DocumentTest, RenamesAnElementWithItsFile) {
    std::vector<std::string> questions;
    int answer = 7;
    ElemsIO.SetCallbackMessageBox([&](const char* texto, const char*, int flags) {
        questions.push_back(std::to_string(flags) + " " + texto);
        return answer;
    });
    const auto exists = [&](const char* n) { return std::filesystem::exists(docs / n); };
    std::filesystem::create_directories(docs);
    for (const char* n : {"a.trk", "b.trk"}) std::ofstream(docs / n);
    TestElement e((docs / "a.trk").c_str(), nullptr, OBJ_Photo);
    EXPECT_FALSE(datos->Renombra_Elemento(&e, "c"));  // its file may not be deleted
    e.fichero = true;
    e.bits.solo_lectura = true;
    EXPECT_FALSE(datos->Renombra_Elemento(&e, "c"));
    e.bits.solo_lectura = false;
    EXPECT_TRUE(datos->Renombra_Elemento(&e, "c"));
    EXPECT_EQ(e.nombre, (docs / "c.trk").c_str());
    EXPECT_TRUE(!exists("a.trk") && exists("c.trk") && questions.empty());
    EXPECT_TRUE(datos->undo.Undo());
    EXPECT_TRUE(exists("a.trk") && !exists("c.trk"));
    std::filesystem::rename(docs / "a.trk", docs / "c.trk");

    EXPECT_FALSE(datos->Renombra_Elemento(&e, "b.trk"));
    ASSERT_EQ(questions.size(), 1u);
    EXPECT_TRUE(questions[0].starts_with(std::to_string(MB_CarefulQuestion)) &&
                questions[0].find("b.trk") != std::string::npos);
    EXPECT_TRUE(exists("c.trk"));
    answer = 6;
    EXPECT_TRUE(datos->Renombra_Elemento(&e, "b.trk"));
    EXPECT_FALSE(exists("c.trk"));

    // Two names of one file, as on a card that knows no capitals.
    std::filesystem::create_symlink(docs / "b.trk", docs / "B.trk");
    EXPECT_TRUE(datos->Renombra_Elemento(&e, "B.trk"));
    EXPECT_TRUE(exists("B.trk"));
    EXPECT_EQ(questions.size(), 2u);

    e.valor = -1;  // can't be written
    EXPECT_FALSE(datos->Renombra_Elemento(&e, "d.trk"));
    EXPECT_EQ(e.nombre, (docs / "B.trk").c_str());
    EXPECT_TRUE(exists("B.trk"));

    TestElement fresh("Track from r.trk", nullptr, OBJ_Track);  // saved nowhere yet
    fresh.fichero = true;
    for (const auto& [typed, name] : {std::pair{"St.Veit", "St.Veit.trk"},
                                      {"Walk 22.12.", "Walk 22.12..trk"},
                                      {"evening", "evening.trk"}}) {
        EXPECT_TRUE(datos->Renombra_Elemento(&fresh, typed));
        EXPECT_STREQ(fresh.nombre, name);
    }
    EXPECT_FALSE(std::filesystem::exists("evening.trk"));
    ElemsIO.SetCallbackMessageBox({});
}

TEST_F(DocumentTest, AsksBeforeASignatureIsLost) {
    struct Signed : TestElement {
        using TestElement::TestElement;
        int tipo = 0, cancelled = 0;
        int Tipo_Firma() const override { return tipo; }
        bool Cancela_Firma(int modo) override { return (cancelled = modo); }
    };
    int questions = 0, answer = 7;
    ElemsIO.SetCallbackMessageBox([&](const char*, const char*, int) { return questions++, answer; });
    Signed e("a.igc");
    EXPECT_TRUE(e.Pregunta_Firma_Editable(true));
    e.tipo = 1;
    EXPECT_TRUE(e.Pregunta_Firma_Editable(false));
    EXPECT_EQ(questions, 0);
    EXPECT_FALSE(e.Pregunta_Firma_Editable(true));
    answer = 6;
    EXPECT_TRUE(e.Pregunta_Firma_Editable(true));
    EXPECT_EQ(e.cancelled, 1);
    e.tipo = 2;
    EXPECT_TRUE(e.Pregunta_Firma_Editable(false));
    EXPECT_EQ(e.cancelled, 2);
    e.bits.solo_lectura = true;
    EXPECT_FALSE(e.Pregunta_Firma_Editable(true));
    EXPECT_EQ(questions, 3);
    ElemsIO.SetCallbackMessageBox({});
}

TEST_F(DocumentTest, MenusOfAnElement) {
    TestElement fichero("/m/spain.gpx");
    fichero.fichero = true;
    TestElement& track = fichero.Anyade("t", OBJ_Track);
    const auto texto = [](const TVectorComandas& menu, const auto& self) -> std::string {
        std::string t;
        for (const TItemComanda& c : menu) {
            t += std::to_string(c.id) + "'" + c.nombre.c_str() + "'" + c.param.c_str();
            t += c.submenu ? "(" + self(*c.submenu, self) + ") " : " ";
        }
        return t;
    };
    TVectorComandas template_text, menu;
    template_text.Anyade_Comanda(10);
    template_text.Anyade_Comanda(1, false, "File", "+gpx+submenu+");
    menu.Anyade(template_text, &track);
    EXPECT_EQ(texto(menu, texto),
              "10'' -1'File'(-1'spain.gpx'(2604'' 2617'Remove spain.gpx from the open data' "
              "598'Delete spain.gpx from the disk' ) ) ");
    menu.Vacia();
    menu.Anyade(template_text, &fichero);  // a file has no menu of its own file
    EXPECT_EQ(texto(menu, texto), "10'' ");

    menu.Vacia();
    TElementoGPS::AddSentToFriends(menu, menu);
    EXPECT_EQ(menu.Numero(), 0);
    Config->GPRS.GPRS_Sending_Email = "a@b.invalid";
    TElementoGPS::AddSentToFriends(menu, menu);
    EXPECT_EQ(texto(menu, texto), "2626'' 2631'Share with friends' ");
    menu.Vacia();
    TElementoGPS::Anyade_Command_Popup_SendTo(menu, &track, OBJ_None);
    EXPECT_EQ(texto(menu, texto), "2610''0," + std::to_string(reinterpret_cast<uintptr_t>(&track)) + " ");

    menu.Vacia();
    datos->Loaded().SetMenuPopup(menu, CME_Tree, -1);
    EXPECT_EQ(texto(menu, texto), "566'Group by kind'Vistas|Tree_Open_Branched -1'Recent files'(509'' ) ");
}

TEST_F(DocumentTest, TheWindowHearsOfChanges) {
    struct Window : DataWindow {
        std::string heard;
        void Modificado_Objetos(bool, TElementoGPS*) override { heard += "m"; }
        void InvalidateAll(const TTipoInvalidate*) override { heard += "a"; }
        void Invalidate(const TTipoInvalidate*) override { heard += "i"; }
        int MessageBoxGPS(const char* t, const char*, int) override { return heard += t, 6; }
        int AlertPopup(const char*, const char*, const char*, int) override { return heard += "p", 2; }
        void FollowAlert(const char*, const char*, const char*) override { heard += "f"; }
        double GetEscalaPorcent() override { return 0.5; }
        double GetEscalaMPix() override { return 3; }
    } ventana;
    datos->Modificado_Objetos(true, nullptr);
    datos->SetWindow(&ventana);
    datos->Modificado_Objetos(true, nullptr);
    datos->InvalidateAll(nullptr);
    datos->Invalidate(nullptr);
    EXPECT_EQ(datos->MessageBoxGPS("x", "", 4), 6);
    EXPECT_EQ(datos->MessageBoxGPS("y", "", 4 | 1 << 30), 1);
    EXPECT_EQ(ElemsIO.MessageBoxIO("z", "", 4), 6);
    EXPECT_EQ(datos->AlertPopup("", "", "", 1), 2);
    datos->FollowAlert("", "", "");
    EXPECT_EQ(datos->GetEscalaMPix(), 3);
    EXPECT_EQ(ventana.heard, "maixzpf");
}

}  // namespace
