#include "frames/shell/TGestorFormsPpal.h"

#include <wx/aui/dockart.h>
#include <wx/display.h>
#include <wx/frame.h>
#include <wx/settings.h>

#include <algorithm>

#include "frames/shell/Appearance.h"
#include "frames/shell/MainWindow.h"
#include "settings/TConfig.h"

// Panels

xwFrameFlotante::xwFrameFlotante() : TwxVCLform(this) { HasDescription = false; }

bool xwFrameFlotante::Create(wxWindow* parent) {
    Create_wx(parent, true, nullptr);
    return GetHandle() != nullptr;
}

TFrameFlotante::TFrameFlotante() {
    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        if (TFrame* f = GetFrame(); f && f->GetHandle() && f->GetParent() == this)
            f->SetSize(GetClientSize());
        OnSize();
        e.Skip();
    });
}

TFrameFlotante::~TFrameFlotante() {
    if (gestor_) gestor_->Quita(*this);
}

void TFrameFlotante::Close(bool force) {
    if (!gestor_) {
        Destroy();
    } else if (force || QueryClose()) {
        Closing();
        gestor_->Quita(*this);
        Destroy();
    }
}

void TFrameFlotante::CloseFrame8_delay() { PostExecuteF(&TFrameFlotante::Cierra_Luego); }
void TFrameFlotante::Cierra_Luego(void*) {
    Close(true);
    if (VentanaPrincipal) VentanaPrincipal->Actu_Checks_Global();  // its button
}

// The manager

TGestorFormsPpal::TGestorFormsPpal(wxFrame& ventana) : ventana_(ventana) {
    aui_.SetManagedWindow(&ventana);
    constexpr double widest = 0.3, highest = 0.5;  // shares of the window that a new dock may take
    aui_.SetDockSizeConstraint(widest, highest);
    wxAuiDockArt& arte = *aui_.GetArtProvider();
    ColourDocks(arte);
    arte.SetMetric(wxAUI_DOCKART_GRADIENT_TYPE, wxAUI_GRADIENT_NONE);
    arte.SetMetric(wxAUI_DOCKART_SASH_SIZE, ventana.FromDIP(5));
    arte.SetMetric(wxAUI_DOCKART_CAPTION_SIZE, ventana.GetCharHeight() + ventana.FromDIP(6));
    arte.SetFont(wxAUI_DOCKART_CAPTION_FONT, ventana.GetFont());
    aui_.Bind(wxEVT_AUI_PANE_CLOSE, &TGestorFormsPpal::OnPaneClose, this);
}

TGestorFormsPpal::~TGestorFormsPpal() {
    while (!paneles_.empty()) {
        TFrameFlotante* p = paneles_.back();
        p->Closing();
        Quita(*p);
        delete p;
    }
    aui_.UnInit();
}

wxString TGestorFormsPpal::Nombre(const TFrameFlotante& panel) {
    return wxString::Format("panel%d", panel.comanda);
}

bool TGestorFormsPpal::Tiene(const TFrameFlotante* panel) const {
    return std::ranges::count(paneles_, panel) > 0;
}

// Makes the panel's window and content. The content may refuse by closing itself.
bool TGestorFormsPpal::Anyade(TFrameFlotante* panel, wxAuiPaneInfo info) {
    if (!panel->GetHandle()) panel->Create(&ventana_);
    panel->gestor_ = this;
    paneles_.push_back(panel);
    panel->Construct();
    if (!Tiene(panel)) return false;
    aui_.AddPane(panel, info);
    aui_.Update();
    return true;
}

void TGestorFormsPpal::Quita(TFrameFlotante& panel) {
    if (!Tiene(&panel)) return;
    if (const wxAuiPaneInfo& info = aui_.GetPane(&panel); info.IsOk()) {
        if (panel.comanda) sitios_[panel.comanda] = aui_.SavePaneInfo(const_cast<wxAuiPaneInfo&>(info));
        aui_.DetachPane(&panel);
        aui_.Update();
    }
    std::erase(paneles_, &panel);
    panel.gestor_ = nullptr;
    if (centro_ == &panel) centro_ = nullptr;
    if (inferior_ == &panel) inferior_ = nullptr;
}

void TGestorFormsPpal::Set_Centro(TFrameFlotante* panel) {
    if (centro_) centro_->Close(true);
    if (Anyade(panel, wxAuiPaneInfo().Name("centro").CenterPane().PaneBorder(false))) centro_ = panel;
}

static wxAuiPaneInfo Info(TFrameFlotante& panel, const wxString& nombre, wxFrame& ventana) {
    int ancho = 0, alto = 0;
    panel.GetRecomendedSizes(ancho, alto);
    const wxSize area = ventana.GetClientSize();
    const wxSize tam(ancho > 0 ? ventana.FromDIP(ancho) : area.x, alto > 0 ? ventana.FromDIP(alto) : area.y);
    DString titulo;
    panel.GetTitle(titulo);
    wxAuiPaneInfo info;
    info.Name(nombre).Caption(titulo).CloseButton(panel.CanClose()).BestSize(tam).FloatingSize(tam);
    info.MinSize(ventana.FromDIP(wxSize(80, 40)));
    return info;
}

bool TGestorFormsPpal::Set_Frame_Inferior_new(TFrameFlotante* panel) {
    if (inferior_ && inferior_ != panel && !Cierra_Frame_new(inferior_)) {
        delete panel;
        return false;
    }
    if (!Anyade(panel, Info(*panel, Nombre(*panel), ventana_).Bottom())) return false;
    inferior_ = panel;
    return true;
}

// A place that was kept, made to lie on a screen that is there.
static void Pon_Sitio(wxAuiManager& aui, const wxString& sitio, wxAuiPaneInfo& info) {
    const wxAuiPaneInfo antes = info;
    aui.LoadPaneInfo(sitio, info);
    info.Caption(antes.caption).Name(antes.name).CloseButton(antes.HasCloseButton()).Show();
    if (info.dock_direction < wxAUI_DOCK_TOP || info.dock_direction > wxAUI_DOCK_LEFT) info = antes;
    if (wxDisplay::GetFromPoint(info.floating_pos) == wxNOT_FOUND) info.floating_pos = wxDefaultPosition;
}

bool TGestorFormsPpal::Muestra_Frame(TFrameFlotante* panel, int comanda) {
    panel->comanda = comanda;
    const int lugar = panel->GetDefaultPos();
    const auto sitio = sitios_.find(comanda);
    if (lugar == 0 && sitio == sitios_.end()) return Set_Frame_Inferior_new(panel);
    wxAuiPaneInfo info = Info(*panel, Nombre(*panel), ventana_);
    if (lugar == 4)
        info.Left();
    else if (lugar == 1)
        info.Bottom().Position(int(paneles_.size()));
    else
        info.Right().Position(lugar == 3 ? 1 : 0);
    if (sitio != sitios_.end()) Pon_Sitio(aui_, sitio->second, info);
    return Anyade(panel, info);
}

bool TGestorFormsPpal::Cierra_Frame_new(TFrameFlotante* panel) {
    if (!Tiene(panel)) return true;
    panel->Close(false);
    return !Tiene(panel);
}

void TGestorFormsPpal::OnPaneClose(wxAuiManagerEvent& e) {
    e.Veto();  // the panel is closed by ourselves, once this event is over
    for (TFrameFlotante* p : paneles_)
        if (p == e.GetPane()->window && p->QueryClose()) return p->CloseFrame8_delay();
}

TFrameFlotante* TGestorFormsPpal::Busca(int comanda) const {
    const auto p = std::ranges::find(paneles_, comanda, &TFrameFlotante::comanda);
    return p == paneles_.end() || !comanda ? nullptr : *p;
}

TFrameFlotante* TGestorFormsPpal::BuscaXY(const TPointIG& p) const {
    TFrameFlotante* hallado = nullptr;
    for (TFrameFlotante* panel : paneles_)
        if (panel->IsShownOnScreen() && panel->GetScreenRect().Contains(p.x, p.y)) {
            hallado = panel;
            if (wxGetTopLevelParent(panel) != &ventana_) break;  // floating ones lie above
        }
    return hallado;
}

static TFrameFlotante* Con_Foco() {
    for (wxWindow* w = wxWindow::FindFocus(); w; w = w->GetParent())
        if (auto* panel = dynamic_cast<TFrameFlotante*>(w)) return panel;
    return nullptr;
}

bool TGestorFormsPpal::Ejecuta_Comanda(int id, const char* param) {
    TFrameFlotante* const primero = Con_Foco();
    if (Tiene(primero) && primero->Ejecuta_Comanda(id, param)) return true;
    bool hecho = false;
    ParaCada([&](TFrameFlotante& p) { hecho = hecho || (&p != primero && p.Ejecuta_Comanda(id, param)); });
    return hecho;
}

int TGestorFormsPpal::Estado_Comanda(int id, const char* param) const {
    if (TFrameFlotante* p = Con_Foco(); Tiene(p))
        if (const int estado = p->Estado_Comanda(id, param); estado >= 0) return estado;
    for (TFrameFlotante* p : paneles_)
        if (const int estado = p->Estado_Comanda(id, param); estado >= 0) return estado;
    return -1;
}

void TGestorFormsPpal::Traduce() {
    ParaCada([&](TFrameFlotante& p) {
        p.Traduce();
        DString titulo;
        p.GetTitle(titulo);
        if (wxAuiPaneInfo& info = aui_.GetPane(&p); info.IsOk()) info.Caption(titulo);
    });
    aui_.Update();
}

// Window managers only keep a window above its owner when they saw the owner first.
void TGestorFormsPpal::Levanta_Flotantes() {
    for (TFrameFlotante* p : paneles_)
        if (const wxAuiPaneInfo& info = aui_.GetPane(p); info.IsOk() && info.frame && info.frame->IsShown()) {
            info.frame->Hide();
            info.frame->ShowWithoutActivating();
        }
}

bool TGestorFormsPpal::QueryClose() {
    bool todos = true;
    ParaCada([&](TFrameFlotante& p) { todos = todos && p.QueryClose(); });
    return todos;
}

// The layout in the settings: the open panels, where each stands or stood, and the toolkit's own text.

static constexpr const char* seccion = "Panels";

void TGestorFormsPpal::GuardaDisposicion() {
    DString abiertos, conocidos;
    for (const TFrameFlotante* p : paneles_)
        if (p->comanda) {
            abiertos << p->comanda << ",";
            sitios_[p->comanda] = aui_.SavePaneInfo(aui_.GetPane(const_cast<TFrameFlotante*>(p)));
        }
    for (const auto& [comanda, sitio] : sitios_) {
        conocidos << comanda << ",";
        Config->SetValorStr(seccion, DString() << "Panel" << comanda, DString(sitio));
    }
    Config->SetValorStr(seccion, "Known", conocidos);
    Config->SetValorStr(seccion, "Open", abiertos);
    Config->SetValorStr(seccion, "Layout", DString(aui_.SavePerspective()));
}

static std::vector<int> Numeros(const char* clave) {
    DString t;
    Config->GetValorStr(seccion, clave, t);
    std::vector<int> v;
    for (const char* c = t.c_str(); *c; c++)
        if (const int n = atoi(c); n > 0) {
            v.push_back(n);
            while (*c >= '0' && *c <= '9') c++;
            if (!*c) break;
        }
    return v;
}

bool TGestorFormsPpal::Faltan() const {
    return std::ranges::any_of(Numeros("Open"), [this](int comanda) { return !Busca(comanda); });
}

bool TGestorFormsPpal::LeeDisposicion(const std::function<void(int)>& abre) {
    for (const int comanda : Numeros("Known")) {
        DString sitio;
        Config->GetValorStr(seccion, DString() << "Panel" << comanda, sitio);
        if (sitio.strlen()) sitios_[comanda] = wxString(sitio);
    }
    DString disposicion;
    for (const int comanda : Numeros("Open"))
        if (!Busca(comanda)) abre(comanda);
    Config->GetValorStr(seccion, "Layout", disposicion);
    // Sizes of the docks; only when the text tells all panels that are there now.
    const wxString texto = disposicion;
    const bool completa = std::ranges::all_of(paneles_, [&](const TFrameFlotante* p) {
        return texto.Contains(p == centro_ ? wxString("name=centro;") : "name=" + Nombre(*p) + ";");
    });
    if (completa && !paneles_.empty()) {
        aui_.LoadPerspective(texto, false);
        for (TFrameFlotante* p : paneles_)
            if (wxAuiPaneInfo& info = aui_.GetPane(p); info.IsOk()) {
                info.Show();
                if (info.IsFloating() && wxDisplay::GetFromPoint(info.floating_pos) == wxNOT_FOUND)
                    info.Dock();
            }
        if (centro_) aui_.GetPane(centro_).CenterPane();
        Traduce();
    }
    return disposicion.strlen() > 0;
}
