#include <typeinfo>

#include <wx/app.h>
#include <wx/button.h>

#include "base/TStringNomFitx.h"
#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "vcl/controls/PopupMenus.h"
#include "vcl/controls/TSplitter.h"
#include "vcl/forms/FormGrammar.h"
#include "vcl/forms/Forms.h"
#include "vcl/toolkit/Scrollbars.h"

namespace {

constexpr int kReadText = 9;

// The word that makes a line the beginning of an object; null for another line.
const char* ObjectWord(const DString& line) {
    for (const std::string_view word : dfm::kKeywords)
        if (line.View().starts_with(word)) return word.data();
    return nullptr;
}

// "18TForm_Lista_Datums" -> "Unit_Form_Lista_Datums"
DString Nombre_Unidad(const std::type_info& type) {
    std::string_view name = type.name();
    while (!name.empty() && Disdigit(name.front())) name.remove_prefix(1);
    if (!name.starts_with('T')) TControl::ErrorWXVCL("A form's class has no name that begins with T");
    DString unit = "Unit_";
    if (name.size() > 1) unit << DString(name.data() + 1, static_cast<int>(name.size()) - 1);
    return unit;
}

}  // namespace

TwxVCLform::TwxVCLform(wxWindow* window) : TwxVCLsize(window) { FormVCL = this; }

TwxVCLform::~TwxVCLform() = default;

void TwxVCLform::Create_wx(wxWindow* parent, bool create_window, const char* unit) {
    if (created_ && create_window) return ErrorWXVCL("A form is created twice");
    AllowShortScrollbars();
    DString name = unit;
    if (!unit && HasDescription) name = Nombre_Unidad(typeid(*this));
    if (create_window && !CreateWindowOf(parent)) return ErrorWXVCL("A form is neither dialog nor frame");
    if (HasDescription) CreaControlesVCL(name);
    DeclareControls();
    Link_Events();

    auto* dialog = create_window ? dynamic_cast<wxDialog*>(this) : nullptr;
    if (dialog && !parent) dialog->Centre();
    if (auto* around = dynamic_cast<TControl*>(parent); around && !dialog) {
        if (around->FormVCL) {
            around->Adopt(*this);
            around->FormVCL->RelayoutVCL();
        }
        around->RelayoutVCL();
    }
    DoEvent(eOnCreate);
    created_ = true;
}

bool TwxVCLform::CreateWindowOf(wxWindow* parent) {
    if (auto* dialog = dynamic_cast<wxDialog*>(this)) {
        constexpr long kUsual =
            wxCAPTION | wxSYSTEM_MENU | wxCLOSE_BOX | wxRESIZE_BORDER | wxFRAME_FLOAT_ON_PARENT;
        const long style = DfmData.BorderStyle == 0   ? long{wxBORDER_NONE}
                           : DfmData.BorderStyle == 4 ? kUsual | wxFRAME_TOOL_WINDOW
                                                      : kUsual;
        if (!parent && wxTheApp) parent = wxTheApp->GetTopWindow();
        return dialog->Create(parent, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, style,
                              "dialog");
    }
    if (auto* panel = dynamic_cast<wxPanel*>(this)) {
        if (!parent) ErrorWXVCL("A frame has no parent");
        if (!panel->Create(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize,
                           wxTAB_TRAVERSAL | wxBORDER_NONE, "panel"))
            return false;
        panel->SetSize(0, 0, 200, 200);
        return true;
    }
    return false;
}

void TwxVCLform::CreaControlesVCL(const char* unit) {
    TStringNomFitx name(unit);
    name.Set_Path_Exe();
    name.cd("dfm.zip!");
    name.Cambia_Ext("dfm");
    TFicheroZKV file;
    DString error;
    if (!file.Abre(name, kReadText, &error)) return ErrorWXVCL(error);
    DString line;
    file.get_linea_CR(line);
    Lee_Object(file, 0, "object", line);
    ReorderSplitters();
}

// Reads an object up to its "end". Its control is made before the first object inside it, which then finds
// its parent.
void TwxVCLform::Lee_Object(TFicheroZKV& file, int level, const char* keyword, const DString& first) {
    TDataDFM data;
    data.Level = level;
    int entry = -1;
    const dfm::OneLineObject one_line(first.View());
    const auto text = [&](std::string_view v) {
        return DString(v.data(), static_cast<int>(v.size()), first.OwnCodepage());
    };
    if (Parse_Object_Line(text(one_line.head), data, keyword) && level > 0) {
        entry = controls_.Anyade(new TvclControl);
        controls_[entry].level = level;
        controls_[entry].name = data.Name;
    }
    bool made = false;
    const auto make = [&] {
        if (!std::exchange(made, true) && entry >= 0) Crea_WXControl(data, entry);
    };
    for (const std::string_view property : one_line.properties) data.Parse_DFM_Line(text(property), file);
    if (one_line.complete) return make();
    DString line;
    while (file.get_linea_CR(line) && line.strlen()) {
        if (const char* word = ObjectWord(line)) {
            make();
            Lee_Object(file, level + 1, word, line);
        } else if (line == "end" || (line == "end>" && data.Keyword == "item")) {  // its collection ends too
            if (level > 0) return make();
            if (data.Layout == loPlaced) FixSize(data);
            DfmData = data;
            if (data.Caption.strlen()) SetCaption(data.Caption);
            auto* form = new TvclControl;
            form->window = Window();
            form->control = this;
            controls_.Anyade(form);
            RelayoutVCL();
            return;
        } else {
            data.Parse_DFM_Line(line, file);
        }
    }
}

// "object BotOk: TButton". False for an object that gets no control.
bool TwxVCLform::Parse_Object_Line(const DString& line, TDataDFM& data, const char* keyword) {
    data.Keyword = keyword;
    if (line == "item") {
        data.ClassName = "item";
        return false;
    }
    const std::string_view v = line.View();
    const size_t colon = v.find(':'), from = data.Keyword.strlen() + 1;
    if (colon == v.npos || colon <= from) {
        ErrorWXVCL("");
        return false;
    }
    data.Name = DString(v.data() + from, static_cast<int>(colon - from));
    data.ClassName = DString(v.data() + colon + 1, static_cast<int>(v.size() - colon) - 1);
    data.Name.Saca_EspaciosTabs_AntesDespues();
    data.ClassName.Saca_EspaciosTabs_AntesDespues();
    return true;
}

void TwxVCLform::Crea_WXControl(const TDataDFM& data, int entry) {
    TvclControl& place = controls_[entry];
    if (data.Keyword == "inline" || data.Keyword == "inherited") {
        place.frame_data = std::make_unique<TDataDFM>(data);
        return;
    }
    if (data.Keyword != "object") return;

    TControl* parent = this;
    for (int i = entry - 1; i >= 0 && data.Level > 1; i--)
        if (controls_[i].level == data.Level - 1 && controls_[i].control) {
            parent = controls_[i].control;
            // What follows a splitter in the same container stands inside it.
            if (auto* splitter = dynamic_cast<TSplitter*>(controls_[i + 1].control)) parent = splitter;
            break;
        }

    TControl* control = NewControl(data).release();
    if (!control) return;
    place.control = control;
    control->DfmData = data;
    control->FormVCL = this;
    parent->Adopt(*control);
    place.object = control->Creat(parent);
    control->PostCreate();
    wxWindow* window = control->Window();
    if (!window || !window->GetHandle()) return;
    place.window = window;
    place.hadWindow = true;
    if (!data.Visible) window->Hide();
    if (!data.Enabled) window->Disable();
    if (data.Color != -1) control->Color = TColorIG(static_cast<uint32_t>(data.Color));

    // Enter presses a dialog's OK button.
    if (auto* button = dynamic_cast<wxButton*>(window);
        button && (data.ModalResult == 1 || data.ButtonKind == 1) && dynamic_cast<TForm*>(this))
        button->SetDefault();

    // A container that has the size it was drawn with tells how far the control stays from its edges; others,
    // and the form, only have it later.
    if ((data.Anchors.right || data.Anchors.bottom) && parent != this && parent->Parent &&
        TRectwxDlg(parent->DfmData, *parent->Parent).Size() == parent->Window()->GetSize()) {
        wxRect area = parent->Window()->GetClientRect();
        parent->AplyPadding(area);
        control->DfmData.CalcAnchors(area, *parent);
    }
}

// Sizes the form as its description says.
void TwxVCLform::FixSize(TDataDFM& data) {
    wxWindow* window = Window();
    if (!window) return;
    if (data.ClientWidth >= 2) {
        wxSize size = TRectwxDlg(data.ClientWidth, data.ClientHeight, *this).Size();
        if (data.ClientHeight < 1) size.y = window->GetClientSize().y;
        window->SetClientSize(size);
    } else if (data.Width >= 2 && data.Height >= 2) {
        window->SetSize(TRectwxDlg(data.Width, data.Height, *this).Size());
        const wxSize client = window->GetClientSize();
        data.ClientWidth = client.x;
        data.ClientHeight = client.y;
    }
}

void TwxVCLform::ReorderSplitters() {
    for (TvclControl& c : controls_)
        if (auto* splitter = dynamic_cast<TSplitter*>(c.control)) splitter->RelayoutVCL();
}

void TwxVCLform::TranslateCaptions() {
    for (TvclControl& c : controls_) {
        const bool alive = c.window || (c.object && !c.hadWindow);
        if (!alive || !c.control->DfmData.CaptionSource.strlen()) continue;
        DString caption = c.control->DfmData.CaptionSource;
        TIdiomaDef::Sustituye_Id_Idioma(caption);
        c.control->SetCaption(caption);
    }
}

// Looking up.

const TwxVCLform::TvclControl* TwxVCLform::Busca_Control_p2(const char* name) const {
    for (const TvclControl& c : controls_)
        if (c.name == name) return &c;
    DString error = "Control Not Found in WX-VCL: ";
    ErrorWXVCL(error << name);
    return nullptr;
}

void TwxVCLform::MissingControl(const char* name) {
    DString text = "Control con p-void = NULL    ";
    WarningWXVCL(text << name);
}

wxWindow* TwxVCLform::Busca_Control(const char* name) const {
    const TvclControl* c = Busca_Control_p2(name);
    return c ? c->window.get() : nullptr;
}

TPopupMenu* TwxVCLform::BuscaPopupMenu(const char* name) const {
    for (const TvclControl& c : controls_)
        if (c.name == name) return dynamic_cast<TPopupMenu*>(c.control);
    return nullptr;
}

TControl* TwxVCLform::Busca_Control_xy(const wxPoint& screen) const {
    const TvclControl* found = nullptr;
    for (const TvclControl& c : controls_) {
        if (!c.window || !c.window->IsShownOnScreen() || (found && c.level <= found->level)) continue;
        const wxPoint p = c.window->ScreenToClient(screen);
        const wxSize size = c.window->GetSize();
        if (p.x > 0 && p.y > 0 && p.x < size.x && p.y < size.y) found = &c;
    }
    return found ? found->control : nullptr;
}

void TwxVCLform::BuscaDatosFrame(const char* name, TControl*& parent, int& index) {
    const TvclControl* place = Busca_Control_p2(name);
    if (!place) return;
    parent = this;
    for (index = 0; &controls_[index] != place; index++)
        if (controls_[index].level == place->level - 1 && controls_[index].control)
            parent = controls_[index].control;
}

TwxVCLform* TwxVCLform::GetFormParent() {
    const wxWindow* window = Window();
    auto* around = window ? dynamic_cast<TControl*>(window->GetParent()) : nullptr;
    TwxVCLform* form = around ? around->GetForm() : nullptr;
    return form ? form : this;
}

TwxVCLform* TwxVCLform::GetTopForm() {
    TwxVCLform* form = this;
    while (!dynamic_cast<TForm*>(form)) {
        TwxVCLform* next = form->GetFormParent();
        if (next == form) break;
        form = next;
    }
    return form;
}

void TwxVCLform::AddDynamicControl(TControl* parent, TControl* control) {
    parent->Adopt(*control);
    RelayoutVCL();
}

// Events.

void TwxVCLform::DeclareEventVCL(const UEventFuncts& method, const char* text) {
    const std::string_view whole = text;
    const size_t colons = whole.find("::", 1);
    const DString handler = colons == whole.npos ? text : text + colons + 2;
    int bound = 0;
    for (TvclControl& c : controls_) {
        if (c.control)
            bound += c.control->DfmData.DeclareEventVCL_2(this, method, handler);
        else if (c.frame_data)
            bound += c.frame_data->DeclareEventVCL_2(this, method, handler);
    }
    if (bound) return;
    DString warning = "Event Not Found in DFM-WX-VCL ";
    WarningWXVCL(warning << text);
}

void TwxVCLform::Link_Events() {
    for (TvclControl& c : controls_) {
        if (!c.control || !c.window) continue;
        const DString& name = c.control->DfmData.Name;
        for (const TwxvclEvent& e : c.control->DfmData.Events)
            Verifica_Eventos_Ok(e, e.Method && c.control->CreaEvento_WX(e.Kind), name);
        if (c.control->DfmData.PopupMenu.strlen() && !c.control->CreaEvento_WX(eOnContextPopup)) {
            DString warning = "Evento ContextMenu no creado en ";
            WarningWXVCL(warning << name);
        }
    }
}

void TwxVCLform::Verifica_Eventos_Ok(const TwxvclEvent& event, bool connected, const DString& control) const {
    DString warning;
    if (event.Name.strlen() && !event.Method)
        warning << "Event not linked " << event.Name << " en: " << control << " en: " << DfmData.Name;
    else if (event.Method && !connected)
        warning << "Event not created in WX " << event.Name << " en: " << control;
    if (warning.strlen()) WarningWXVCL(warning);
}
