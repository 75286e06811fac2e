/*
 * Checks the manager that shows an element's attachments as editable rows. Writing to a row names,
 * replaces or removes a file in the element's container, which is created when first needed. The
 * manager is a global that outlives the elements it shows, so the fixture deletes the singletons
 * after each test.
 */
#include "elements/attachments/TContenedorManager.h"
#include "elements/fields/TCampos.h"
#include "support/TestElement.h"
#include "support/WithTexts.h"

namespace {

// An element that takes attachments: it has no container until CreateContenedor is called, and
// then owns it.
class WithAttachments : public TestElement {
public:
    using TestElement::TestElement;
    std::unique_ptr<TContenedor> contenedor;
    TContenedor* GetContenedor(int) override { return contenedor.get(); }
    TContenedor* CreateContenedor(TElementoGPS*) override {
        contenedor = std::make_unique<TContenedor>(this);
        return contenedor.get();
    }
};

int Rows(TElementoGPS& e) {
    TCampos campos;
    e.Obten_Campos_Props(campos);
    return campos.Numero();
}

}  // namespace

class AttachmentsTest : public WithTexts {
protected:
    void TearDown() override {
        Singletons_DeleteAll();
        WithTexts::TearDown();
    }
    static bool Write(TElementoGPS& m, int i, const char* nombre) {
        // Rows are addressed by field number, starting at 2851 for row 0.
        TValCampo val(0, nombre, nullptr);
        DString error;
        return m.Modifica_Campo_Global2(TEnumCampo(2851 + i), val, error);
    }
    static std::string Texto(TElementoGPS& m, int i) {
        TValCampo val;
        EXPECT_TRUE(m.Retorna_Val_Campo_Global1(TEnumCampo(2851 + i), val, false, false));
        return val.texto.c_str();
    }
};

TEST_F(AttachmentsTest, AreNamedReplacedAndRemoved) {
    auto e = std::make_unique<WithAttachments>("place");
    TElementoGPS& m = *TContenedorManager::GetGlobalContenedorManager(e.get(), true);
    EXPECT_EQ(Rows(m), 1);  // a free one
    EXPECT_TRUE(Write(m, 0, "/a.jpg"));
    EXPECT_TRUE(Write(m, 1, "/b.wav"));
    EXPECT_TRUE(Write(m, 2, "/c.txt"));
    EXPECT_TRUE(e->Modificado());
    // Three files and the free row.
    EXPECT_EQ(Rows(m), 4);
    EXPECT_TRUE(Write(m, 0, "/d.jpg"));
    // An empty name removes the file, so c.txt moves up from row 2 to row 1 and row 2 is free
    // again.
    EXPECT_TRUE(Write(m, 1, ""));
    EXPECT_EQ(Texto(m, 0), "/d.jpg");
    EXPECT_EQ(Texto(m, 1), "/c.txt");
    EXPECT_EQ(Texto(m, 2), "");
    // 2853 is row 2, the free one, which has nothing to delete.
    EXPECT_FALSE(m.PropiedadDeleteable(TEnumCampo(2853)));
    // Twelve more make fourteen files, but the rows stop at ten.
    for (int i = 0; i < 12; i++)
        TContenedorManager::GetGlobalContenedorManager(e.get(), true)->AddFile("/x", false);
    EXPECT_EQ(Rows(m), 10);

    // The manager must notice that its element is gone: m is still valid, but reads as empty and
    // refuses to write.
    e.reset();
    EXPECT_EQ(Texto(m, 0), "");
    EXPECT_FALSE(Write(m, 0, "/a.jpg"));
}

TEST_F(AttachmentsTest, NeedAnElementThatTakesThem) {
    TestElement e("place");
    EXPECT_FALSE(Write(*TContenedorManager::GetGlobalContenedorManager(&e, true), 0, "/a.jpg"));
    TContenedorManager& m = *TContenedorManager::GetGlobalContenedorManager2();
    // Files in the manager's own container can be read but not edited, and no free row is offered.
    m.own.Anyade_Archivo("/a.jpg", nullptr, TipoCont_Foto);
    EXPECT_EQ(Rows(m), 1);
    EXPECT_FALSE(m.Campo_Global_Editable(TEnumCampo(2851)));
    EXPECT_EQ(Texto(m, 0), "/a.jpg");
}
