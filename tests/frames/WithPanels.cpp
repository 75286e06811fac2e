#include "frames/WithPanels.h"

#include "elements/ElementFactory.h"

#include <wx/frame.h>

#include "document/TLoadedElements.h"
#include "drawing/text/TFontRender.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

TEnumCampo ElementoCampos::Campo(const char* nom, TEnumTipoMagnitudes magnitud, double numero,
                                 const char* texto, int grupo) {
    const TEnumCampo campo = RegistraCampo((std::string("T:") + nom).c_str(), nom, magnitud, -1, -1, 1);
    (grupo < 0 ? campos : campos[campos.Busca(TEnumCampo(grupo))].GetCampos()).Anyade(campo);
    valores[campo] = TValCampo(numero, texto, nullptr);
    return campo;
}

bool ElementoCampos::Desplaza_Orden_hijo(TElementoGPS* hijo, int pasos) {
    const int i = hijos.Busca_Numero(hijo);
    if (i < 0 || !hijos.Existe(i + pasos)) return false;
    if (pasos) hijos.Desplaza(i, i + pasos);
    return true;
}

bool ElementoCampos::Retorna_Val_Campo_Global2(TEnumCampo campo, TValCampo& v, TParamsRetValCampo& p) {
    const auto suyo = valores.find(campo);
    if (suyo == valores.end()) return TElementoGPS::Retorna_Val_Campo_Global2(campo, v, p);
    v = suyo->second;
    return true;
}

bool ElementoCampos::Modifica_Campo_Global2(TEnumCampo campo, TValCampo& v, DString& error) {
    if (rechaza.strlen()) return error = rechaza, false;
    cambios++;
    if (campo == 2707) nombre = v.texto;
    valores[campo] = v;
    return true;
}

namespace {

class Documento : public TDatos_VarnoGPS {
public:
    explicit Documento(TVentanaPrincipal& v) : TDatos_VarnoGPS(nullptr), ventana(v) {}
    void Modificado_Objetos(bool, TElementoGPS* e) override { ventana.Datos_Modificados(e, DM_General); }
    void InvalidateAll(const TTipoInvalidate* t) override { ventana.InvalidateAll(t); }
    void Invalidate(const TTipoInvalidate* t) override { ventana.InvalidateAll(t); }
    TVentanaPrincipal& ventana;
};

}  // namespace

void WithPanels::SetUp() {
    WithWindows::SetUp();
    const DString propia = TStringNomFitx::Ret_Path_AppData();
    TStringNomFitx::Set_Carpetas(BUILD_DATA, BUILD_DATA, propia, propia, propia, propia);
    Config = new TConfig;
    Config->Init();
    DString error;
    ASSERT_TRUE(TIdiomaDef::Init2(0, error)) << error.c_str();
    FontRender.Init();
    VentanaPrincipal = this;
    datos = std::make_unique<Documento>(*this);
    ElementFactory = [](TTipoObjetoGPS tipo, TElementoGPS* padre) -> TElementoGPS* {
        return new ElementoCampos("", padre, tipo);
    };
    auto nodo = std::make_unique<ElementoCampos>("All", &datos->Cargados(), OBJ_Balizas);
    todo = nodo.get();
    ColeccionDocumento coleccion;
    coleccion.nodo = std::move(nodo);
    datos->Anyade_Coleccion(std::move(coleccion));
    datos->Init_Nombres();
    ElemsIO.SetCallbackMessageBox([this](const char* texto, const char*, int) {
        mensajes.push_back(texto);
        return 6;
    });
    ventana = new wxFrame(nullptr, wxID_ANY, "Panels", {20, 20}, {900, 640});
    frames = std::make_unique<TGestorFormsPpal>(*ventana);
    ventana->Show();
    Espera();
}

void WithPanels::TearDown() {
    EXPECT_THAT(warnings, testing::IsEmpty());
    frames.reset();
    delete ventana;
    datos.reset();
    VentanaPrincipal = nullptr;
    ElementFactory = nullptr;
    ElemsIO.SetCallbackMessageBox({});
    Campos_DeleteGlobals();
    delete std::exchange(Config, nullptr);
    WithWindows::TearDown();
}

void WithPanels::Foto(const char* nombre) {
    Espera(100);
    const char* const carpeta = getenv("PICTURES");
    if (!carpeta) return;
    ASSERT_EQ(system((std::string("import -window root ") + carpeta + "/" + nombre + ".png").c_str()), 0);
}

void WithPanels::Pincha(const wxWindow& caja, int x, int y, int boton) {
    wxUIActionSimulator raton;
    raton.MouseMove(caja.ClientToScreen(wxPoint(x, y)));
    Espera(30);
    raton.MouseClick(boton);
    Espera();
}

void WithPanels::Teclas(const char* texto) {
    wxUIActionSimulator teclado;
    for (const char* c = texto; *c; c++) *c == '\n' ? teclado.Char(WXK_RETURN) : teclado.Char(*c);
    Espera();
}
