#pragma once
#include <wx/dialog.h>
#include <wx/panel.h>

#include <type_traits>

#include "base/MessageBoxCodes.h"
#include "vcl/TControl.h"

// Forms (dialogs) and frames (panels inside other windows), built from their form descriptions.
//
// docs/forms.md tells how to write one. A form class stands in the global namespace. Its constructor calls
// Create_wx as the last thing, which makes the window, reads the description of the class (TForm_Datum:
// "Unit_Form_Datum.dfm" in the data folder's dfm.zip), makes the controls, calls DeclareControls and connects
// the events:
//
//     class TForm_Datum : public TForm {
//     public:
//         explicit TForm_Datum(TControl* owner) : TForm(owner) { Create_wx(); }
//         void DeclareControls() override {
//             Lista = GetVCL_control<TListBox>("Lista");
//             DeclareEventVCL(&TForm_Datum::BotOkClick, "TForm_Datum::BotOkClick");
//         }
//         void BotOkClick(TvclObject*) { ModalResult = 1, Close(); }
//         TListBox* Lista;
//     };

class TDragDropDataZKV;
class TFicheroZKV;
class TForm;

// What forms and frames have in common: the controls by name, and their handlers by name.
class TwxVCLform : public TwxVCLsize {
public:
    explicit TwxVCLform(wxWindow* window);
    ~TwxVCLform() override;

    int ModalResult = 0;  // what ShowModal answers: 1 OK, 2 cancel
    // How many pixels a unit of the description is. 1: as the font says; 0: one; negative: that many.
    float Scale = 1;
    bool HasDescription = true;  // false before Create_wx: the content is made by code

    // Looks up the controls and declares the handlers, once, while the form is built.
    virtual void DeclareControls() = 0;

    // Null when the description has no such control, or one of another class.
    template <class T>
    T* GetVCL_control(const char* name) const {
        const TvclControl* c = Busca_Control_p2(name);
        if (!c) return nullptr;
        T* found = dynamic_cast<T*>(c->object);
        if (!found) found = dynamic_cast<T*>(c->control);
        if (!found) MissingControl(name);
        return found;
    }
    template <class T>
    void Find(T*& control, const char* name) const {
        control = GetVCL_control<T>(name);
    }
    // Makes the frame for which the description keeps a place ("inline"), after the events are declared.
    template <class Frame>
    void Embed(Frame*& frame, const char* name) {
        TControl* parent = this;
        int index = -1;
        BuscaDatosFrame(name, parent, index);
        frame = new Frame(parent);  // its parent's from now on
        frame->InitWithData(*this, index);
    }
    void TranslateCaptions();  // those of the description, after a change of the language
    wxWindow* Busca_Control(const char* name) const;
    TPopupMenu* BuscaPopupMenu(const char* name) const;
    TControl* Busca_Control_xy(const wxPoint& screen) const;  // the innermost one at a point

    // Binds the method to every event that names it; the text is "Class::Method".
    void DeclareEventVCL(const UEventFuncts& method, const char* text);

    // Adds a control that was made by code.
    void AddDynamicControl(TControl* parent, TControl* control);

    // Finds the place that the description keeps for a frame; see TFrame::InitWithData.
    void BuscaDatosFrame(const char* name, TControl*& parent, int& index);

    TwxVCLform* GetFormParent();  // the form around this one, or itself
    TwxVCLform* GetTopForm();     // the dialog around all, or the outermost frame

    // Builds the form. `unit` names the description; null: by the class.
    void Create_wx(wxWindow* parent, bool create_window, const char* unit);
    bool Created() const { return created_; }
    TvclObject* Creat(TControl*) override { return nullptr; }

protected:
    friend class TFrame;

    // An object of the description. The form itself is the last one, without a name.
    struct TvclControl {
        int level = 0;
        DString name;
        wxWeakRef<wxWindow> window;  // null when the control was deleted
        bool hadWindow = false;
        TControl* control = nullptr;
        TvclObject* object = nullptr;          // what form code knows it as
        std::unique_ptr<TDataDFM> frame_data;  // of a frame that form code will put here
    };

    void Link_Events();
    bool resizing_ = false;  // against laying out again from within

private:
    bool CreateWindowOf(wxWindow* parent);
    void CreaControlesVCL(const char* unit);
    void Lee_Object(TFicheroZKV& file, int level, const char* keyword, const DString& first);
    static bool Parse_Object_Line(const DString& line, TDataDFM& data, const char* keyword);
    void Crea_WXControl(const TDataDFM& data, int entry);
    void FixSize(TDataDFM& data);
    void ReorderSplitters();
    static std::unique_ptr<TControl> NewControl(const TDataDFM& data);
    const TvclControl* Busca_Control_p2(const char* name) const;
    static void MissingControl(const char* name);
    void Verifica_Eventos_Ok(const TwxvclEvent& event, bool connected, const DString& control) const;

    VectorP<TvclControl> controls_{20, 20};
    bool created_ = false;
};

class TForm : public wxDialog, public TwxVCLform {
public:
    class TClientSizeMng {
    public:
        TClientSizeMng(TForm& form, bool height) : form_(form), height_(height) {}
        TClientSizeMng& operator=(int pixels);
        TClientSizeMng& operator=(const TClientSizeMng& o) { return *this = static_cast<int>(o); }
        TClientSizeMng& operator+=(int pixels) { return *this = *this + pixels; }
        operator int() const;

    private:
        TForm& form_;
        bool height_;
    };

    explicit TForm(TControl* owner = nullptr);
    ~TForm() override;
    void Create_wx() { TwxVCLform::Create_wx(nullptr, true, nullptr); }

    // Answers ModalResult. A form with a Layout sets it to Cancel first; others don't reset it.
    int ShowModal() override;
    bool Ask() { return ShowModal() == ANSWER_Ok; }
    void Finish(int result = ANSWER_Ok);  // closes with that result
    // A form with a Layout takes the size that it needs, in the middle of the main window, and gives its
    // first field the focus unless one of its controls has it.
    bool Show(bool show = true) override;
    void SetCaption(const char* text) override;  // without the "&" of a menu's text
    bool CreaEvento_WX(eTipoEventos kind) override;

    int FormStyle = 0, BorderStyle = 2, Position = 1;  // for the forms' own use
    TClientSizeMng ClientWidth{*this, false}, ClientHeight{*this, true};
    TOnEventMng OnMove{this, eOnMoved}, OnEndMove{this, eOnEndMove};

private:
    void OnClose(wxCloseEvent& e);
    void OnSize(wxSizeEvent& e);
    void OnCharHook(wxKeyEvent& e);
    void OnKeyOfLaidOut(wxKeyEvent& e);
};

// Stands for the program's main window, which is no form.
class TFormM : public TForm {
public:
    explicit TFormM(wxWindow* main);
    ~TFormM() override;
    void DeclareControls() override {}
};

class TFrame : public wxPanel, public TwxVCLform {
public:
    explicit TFrame(TControl* owner = nullptr);
    ~TFrame() override;
    void Create_wx(TControl* parent);
    void Create_WX(wxWindow* parent) { TwxVCLform::Create_wx(parent, true, nullptr); }
    TvclObject* Creat(TControl* parent) override;

    // Puts a frame into the place that a form's description keeps for it, with the handlers named there. In
    // the form's DeclareControls, after its events are declared:
    //     TControl* parent = this; int index = -1;
    //     BuscaDatosFrame("Frame_Coord", parent, index);
    //     Coord = new TFrame_Coord(parent);   // its constructor calls Create_wx(parent)
    //     Coord->InitWithData(*this, index);
    void InitWithData(TwxVCLform& form, int index);

    bool CreaEvento_WX(eTipoEventos kind) override;
    void DoOnResize(wxSizeEvent& e) override;
    void SetFocus() override;

    TOnEventMng OnExit{this, eOnExit};

private:
    void OnSize(wxSizeEvent& e) { DoOnResize(e); }
    void SetControlInherited(const TDataDFM& data);
    void TakePlaceInOrder(TwxVCLform& form, int index);

    wxSize client_;  // at the last resize
};

// The program as the control layer sees it.
class TApplication {
public:
    ~TApplication();
    void SetMainFormWX(wxWindow* main);  // once, from the main window's constructor
    TFormM* MainForm() const { return main_form_.get(); }

    // The main window's answers to what is dragged over a control or dropped on it.
    std::function<void(TDragDropDataZKV&)> OnDrop, OnDragOver;

private:
    std::unique_ptr<TFormM> main_form_;
};
extern TApplication* Application;

void InitVcl();               // at the program's start, once the toolkit runs: for the rooms below
void Delete_Globals_VCLwx();  // at the program's end

// The form that lies over all others at present.
struct TTopForms {
    static void Push(TForm* form);
    static void Pop(TForm* form);  // whatever form it is
    static void* GetTopHWND(bool = false);
    static void Hide();
    static void UnHide();
};

// A rectangle of a form description, in pixels of the control in whose client area it lies.
struct TRectwxDlg {
    int x, y, width, height;

    TRectwxDlg(const TDataDFM& data, const TControl& control);
    TRectwxDlg(int width, int height, const TControl& control);
    wxPoint Pos() const { return {x, y}; }
    wxSize Size() const { return {width, height}; }

private:
    void ConvertDialogToPixels(const TControl& control);
};

// Grows the form's client area until the control fits with these margins to the right and below.
void SetClientSize2(TForm* form, TControl* control, int height, int width);
