/*
 * Runs panels against a small document of elements whose fields and answers a test sets itself.
 * The fixture is also the main window: DocumentTest passes its notices to it, and it hands them on
 * to the panels. SetUp replaces several globals (Config, MainWindow, ElementFactory, the message
 * box callback), and TearDown puts them back to empty once the panels and the document are gone.
 * The input helpers send real mouse and key events.
 */
#include "frames/WithPanels.h"

#include "elements/ElementFactory.h"

#include <wx/frame.h>

#include "document/TLoadedElements.h"
#include "drawing/text/TFontRender.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

// The new field goes to the top level, or below grupo, which must already be a top-level field
// because only campos is searched. Its value is kept in values under the number that RegistraCampo
// returned, which the caller needs for later access.
TEnumCampo FieldsElement::Campo(const char* nom, TEnumTipoMagnitudes magnitud, double numero,
                                const char* texto, int grupo) {
    const TEnumCampo campo = RegistraCampo((std::string("T:") + nom).c_str(), nom, magnitud, -1, -1, 1);
    (grupo < 0 ? campos : campos[campos.Busca(TEnumCampo(grupo))].GetCampos()).Anyade(campo);
    values[campo] = TValCampo(numero, texto, nullptr);
    return campo;
}

// False if hijo is not a child here or no child stands at the target place. Zero steps succeed and
// move nothing.
bool FieldsElement::Desplaza_Orden_hijo(TElementoGPS* hijo, int pasos) {
    const int i = hijos.Busca_Numero(hijo);
    if (i < 0 || !hijos.Existe(i + pasos)) return false;
    if (pasos) hijos.Desplaza(i, i + pasos);
    return true;
}

// Values set here come first; fields unknown to the map are left to the base class.
bool FieldsElement::Retorna_Val_Campo_Global2(TEnumCampo campo, TValCampo& v, TParamsRetValCampo& p) {
    const auto itsOwn = values.find(campo);
    if (itsOwn == values.end()) return TElementoGPS::Retorna_Val_Campo_Global2(campo, v, p);
    v = itsOwn->second;
    return true;
}

// With a refusal set, the value is turned down with that text: neither values nor changes is
// touched. Otherwise the write is counted, even if the value is the same as before.
bool FieldsElement::Modifica_Campo_Global2(TEnumCampo campo, TValCampo& v, DString& error) {
    if (refusal.strlen()) return error = refusal, false;
    changes++;
    if (campo == 2707) nombre = v.texto;
    values[campo] = v;
    return true;
}

namespace {

// The document's notices go straight to ventana; a partial Invalidate is passed on as
// InvalidateAll.
class DocumentTest : public TDatos_VarnoGPS {
public:
    explicit DocumentTest(MainWindowBase& v) : TDatos_VarnoGPS(nullptr), ventana(v) {}
    void Modificado_Objetos(bool, TElementoGPS* e) override { ventana.Datos_Modificados(e, DM_General); }
    void InvalidateAll(const TTipoInvalidate* t) override { ventana.InvalidateAll(t); }
    void Invalidate(const TTipoInvalidate* t) override { ventana.InvalidateAll(t); }
    MainWindowBase& ventana;
};

}  // namespace

void WithPanels::SetUp() {
    WithWindows::SetUp();
    const DString own = TStringNomFitx::Ret_Path_AppData();
    TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, own, own, own, own);
    Config = new TConfig;
    Config->Init();
    DString error;
    ASSERT_TRUE(TIdiomaDef::Init2(0, error)) << error.c_str();
    FontRender.Init();
    MainWindow = this;
    datos = std::make_unique<DocumentTest>(*this);
    ElementFactory = [](TTipoObjetoGPS tipo, TElementoGPS* padre) -> TElementoGPS* {
        return new FieldsElement("", padre, tipo);
    };
    auto node = std::make_unique<FieldsElement>("All", &datos->Loaded(), OBJ_WaypointFile);
    // The raw pointer is taken before the node moves into the collection. It is valid only as long
    // as datos lives.
    all = node.get();
    DocumentCollection collection;
    collection.node = std::move(node);
    datos->AddCollection(std::move(collection));
    datos->Init_Nombres();
    ElemsIO.SetCallbackMessageBox([this](const char* texto, const char*, int) {
        messages.push_back(texto);
        return 6;
    });
    ventana = new wxFrame(nullptr, wxID_ANY, "Panels", {20, 20}, {900, 640});
    frames = std::make_unique<TGestorFormsPpal>(*ventana);
    ventana->Show();
    Wait();
}

void WithPanels::TearDown() {
    // Checked first, so the cleanup below has no part in the result.
    EXPECT_THAT(warnings, testing::IsEmpty());
    frames.reset();
    delete ventana;
    datos.reset();
    MainWindow = nullptr;
    ElementFactory = nullptr;
    ElemsIO.SetCallbackMessageBox({});
    Campos_DeleteGlobals();
    // Config is already null while the old object is being deleted.
    delete std::exchange(Config, nullptr);
    WithWindows::TearDown();
}

// Does nothing unless PICTURES is set. The picture is of the whole screen, and the import command
// must end with 0 or the test fails.
void WithPanels::Foto(const char* nombre) {
    Wait(100);
    const char* const carpeta = getenv("PICTURES");
    if (!carpeta) return;
    ASSERT_EQ(system((std::string("import -window root ") + carpeta + "/" + nombre + ".png").c_str()), 0);
}

void WithPanels::Click(const wxWindow& box, int x, int y, int button) {
    wxUIActionSimulator raton;
    raton.MouseMove(box.ClientToScreen(wxPoint(x, y)));
    Wait(30);
    raton.MouseClick(button);
    Wait();
}

void WithPanels::Keys(const char* texto) {
    wxUIActionSimulator keyboard;
    // A line feed is sent as the Return key, the other characters as they are.
    for (const char* c = texto; *c; c++) *c == '\n' ? keyboard.Char(WXK_RETURN) : keyboard.Char(*c);
    Wait();
}
