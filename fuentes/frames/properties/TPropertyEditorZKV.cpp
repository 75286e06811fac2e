/*
 * Edits one field of an element in place, over its row, with a control that suits the field's
 * magnitude: a text box, a list, a slider or a date picker. Activate ends the former edit, checks
 * that the field may change, and stores element, field and magnitude, which the later steps read;
 * some fields go to a dialog or run a command at once. Controls are made at first use, then hidden
 * and shown again. ControlExit is the common end: it hides the open control, then reads it and
 * writes the value. The slider differs: Follow writes at each move, and GiveBack can undo that.
 */
#include "frames/properties/TPropertyEditorZKV.h"

#include <wx/dcclient.h>

#include "base/Meanwhile.h"
#include "base/System.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/SelectDirectory.h"
#include "dialogs/choosers/TForm_Seleccion_Campos.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/EachOf.h"
#include "elements/SignatureQuestion.h"
#include "elements/TCoordsManager.h"
#include "elements/TElementoGPS.h"
#include "elements/fields/FieldFormat.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/properties/ElementEditing.h"
#include "frames/shell/MainWindow.h"
#include "geo/positions/TPuntoCoord.h"
#include "geo/positions/TPuntoGrados.h"
#include "net/http/HttpTransfer.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/tools/FieldEdits.h"

// Lists stand in PropertyLists.cpp.

namespace {

enum { KeyEnter = 13, KeyEscape = 27 };
constexpr int kDateWidth = 140;  // at least

// These open although the user has begun to type.
bool AcceptsKey(TEnumTipoMagnitudes m, TEnumCampo field) {
    // False makes Activate give up when a key started the edit. With key 0 this isn't asked, so
    // the same field still opens. CAMPO_NavNextSymbol is told apart by field, since it leads to a
    // file dialog whatever its magnitude.
    switch (m) {
        case MAG_TimeOfDay:
        case MAG_MapScale:
        case MAG_Color:
        case MAG_Date:
        case MAG_Coordinate:
        case MAG_AngleCoordinate:  // its dialog would lose the first digit: 42 became 2
        case MAG_ProjectedCoordinate:
        case MAG_Icon:
        case MAG_Boolean:
        case MAG_Attachments:
        case MAG_FileName:
        case MAG_Font:
        case MAG_FillStyle:
        case MAG_LineStyle:
        case MAG_Projection:
        case MAG_Picture:
        case MAG_Icon3D:
        case MAG_Time:
        case MAG_ColourScale:
            return false;
        default:
            return field != CAMPO_NavNextSymbol;
    }
}

// Where the slider of such a number ends; 0: it has none.
int SliderEnd(TEnumTipoMagnitudes m) {
    // The end serves typed text too: ReadText clamps to it, so a value of 150 in a percentage
    // becomes 100.
    constexpr int kFullTurn = 360, kWhole = 100, kInvisible = 255;
    return m == MAG_Angle ? kFullTurn : m == MAG_Percentage ? kWhole : m == MAG_Transparency ? kInvisible : 0;
}

// The five named magnitudes count as numbers whatever Unidades says; the others do if they have an
// international unit.
bool WantsNumber(TEnumTipoMagnitudes m) {
    switch (m) {
        case MAG_Counter:
        case MAG_Scalar:
        case MAG_Percentage:
        case MAG_Transparency:
        case MAG_GlideRatio:
            return true;
        default:
            return Unidades.Unidad_Internacional(m) != UNI_None;
    }
}

// These are edited in a dialog of their own only.
bool WantsDialog(TEnumTipoMagnitudes m) {
    switch (m) {
        case MAG_Coordinate:
        case MAG_AngleCoordinate:
        case MAG_ProjectedCoordinate:
        case MAG_Projection:
        case MAG_Address:
        case MAG_ColourScale:
        case MAG_Font:
            return true;
        default:
            return false;
    }
}

void PlaceParts(wxWindow& w, const TRectIG& r) { w.SetSize(r.left, r.top, r.Ancho(), r.Alto()); }

// As the toolkit wraps them: behind a blank, or within a word that is longer than a line, as an address is.
int WrappedLines(wxWindow& box, const wxString& text, int width) {
    wxClientDC dc(&box);
    dc.SetFont(box.GetFont());
    int count = 0;
    // The '\0' switches off the escape character of wxSplit, so a backslash in the text stays an
    // ordinary letter.
    for (const wxString& paragraph : wxSplit(text, '\n', '\0')) {
        wxArrayInt ends;
        dc.GetPartialTextExtents(paragraph, ends);
        count++;
        int start = 0, next = 0;
        for (size_t i = 0; i < ends.size(); i++) {
            // A blank isn't measured against the width: it may hang over the end of a line, and
            // the next word begins the new one.
            if (paragraph[i] == ' ') {
                next = ends[i];
            } else if (ends[i] - start > width) {
                // With letters 10 wide and a width of 50, "aaaa bbbb" exceeds it at 60; the blank
                // ended at 50, so the second line starts there. A word of six letters has no blank
                // behind it and breaks at ends[4], also 50. The test of i keeps a first letter
                // wider than the line from reading ends[-1].
                start = next > start || i == 0 ? next : ends[i - 1];
                count++;
            }
        }
    }
    return count;
}

// A weak reference turns null when its window is destroyed, for instance along with the parent, so
// a lost control simply counts as closed.
template <class T>
bool IsOpen(const wxWeakRef<T>& control) {
    return control && control->IsShown();
}

// Only hides the control: ControlExit still reads the text, position or date from it afterwards.
template <class T>
void Close(const wxWeakRef<T>& control) {
    if (control) control->Hide();
}

// Makes the control if there is none yet or its window has died, and moves it to the present
// parent each time. Callers that attach handlers must test the reference before this call, because
// afterwards it is set.
template <class T>
T* Create(wxWeakRef<T>& control, TControl& parent) {
    if (!control) control = new T;
    control->Parent = &parent;
    return control;
}

}  // namespace

TPropertyEditorZKV::TPropertyEditorZKV() : TwxVCLform(nullptr) {
    listFont_.Create("Tahoma", 15, 1, false);
    // TakeAllTyped finds the living editors through this set, so the destructor has to take this
    // one out again.
    all_.insert(this);
}

TPropertyEditorZKV::~TPropertyEditorZKV() {
    all_.erase(this);
    // Emptied before ControlExit, which still writes what was typed, so that this last edit
    // doesn't call back an owner that may be half destroyed.
    onChange = nullptr;
    ControlExit();
    // A control that went with its parent has left null in the weak reference, and deleting null
    // does nothing.
    delete memo_.get();
    delete combo_.get();
    delete bar_.get();
    delete date_.get();
}

// Null when the edit was opened without a view.
IDCcoord* TPropertyEditorZKV::Context() const { return view_ ? &view_->idc : nullptr; }

// ---- What may be changed

// The files whose foreign signature a change of the field breaks.
static std::vector<const TElementoGPS*> SignedFiles(TElementoGPS& e, TEnumCampo field) {
    // Any change to a track point counts against the file it belongs to; for other elements only a
    // signed field does. Each file is listed once: three selected points of one signed track give
    // one entry.
    std::vector<const TElementoGPS*> files;
    for (TElementoGPS* one : EachOf(e)) {
        const bool ofPoint = one->Tipo() == OBJ_TrackPoint && one->padre;
        const TElementoGPS* const file = ofPoint ? one->padre : one;
        const bool breaks =
            file->Tipo_Firma() == TVolGPS::kForeignSignature && (ofPoint || TVolGPS::IsSignedField(field));
        if (breaks && std::ranges::find(files, file) == files.end()) files.push_back(file);
    }
    return files;
}

// True for an empty list as well, so the caller asks for that first. One file that isn't read-only
// is enough to make it false.
static bool AreReadOnly(const std::vector<const TElementoGPS*>& files) {
    return std::ranges::all_of(files, &TElementoGPS::EsSoloLectura);
}

// Null and fields that can't be edited are turned down first. Without a signature at stake the
// answer is yes at once; otherwise AskToLoseSignature decides, unless all the files are read-only.
bool TPropertyEditorZKV::Verifica_Elem_Modificable(TElementoGPS* e, TEnumCampo field) {
    if (!e || !e->Campo_Global_Editable(field)) return false;
    const auto files = SignedFiles(*e, field);
    return files.empty() || (!AreReadOnly(files) && AskToLoseSignature(files));
}

// Magnitudes that need a dialog count only if Dialogs has an entry for them. Activate relies on
// this: RunDialog looks the entry up without asking again.
bool TPropertyEditorZKV::HasEditor(TElementoGPS& e, TEnumCampo field) {
    const TEnumTipoMagnitudes m = e.Magnitud_Campo(field);
    if (m == MAG_Attachments) return false;
    if (m == MAG_MapScale) return e.Hay_Lista_Campo(field);
    return !WantsDialog(m) || Dialogs.contains(m);
}

// The first group has a list whatever the element says, and the second has none even if the
// element offers one, since Activate sends those fields to a folder or file dialog before it tries
// a list.
bool TPropertyEditorZKV::HasList(TElementoGPS& e, TEnumCampo field) {
    switch (const TEnumTipoMagnitudes m = e.Magnitud_Campo(field)) {
        case MAG_Color:
        case MAG_Icon:
        case MAG_FillStyle:
        case MAG_LineStyle:
            return true;
        case MAG_Path:
        case MAG_FileName:
        case MAG_Picture:
        case MAG_Icon3D:
            return false;
        default:
            return !WantsDialog(m) && e.Hay_Lista_Campo(field);
    }
}

// Returns true also when nothing was written, that is without an element or within another change.
// ReadText takes true to mean that the text needn't be kept for correction.
bool TPropertyEditorZKV::Modifica_Campo_Global2(TValCampo& val, bool tell) {
    // Being static, it is shared by all editors: while one of them writes, a call from another is
    // passed over too.
    static bool changing = false;  // a change may cause others
    TElementoGPS* e = element_;
    if (!e || changing) return true;
    const Meanwhile noOther(changing, true);
    const bool done = Modifica_Campo_Global3(*e, field_, val);
    if (tell) Changed();
    return done;
}

void TPropertyEditorZKV::Paste(TElementoGPS& e, TEnumCampo field) {
    DString text;
    Clipboard_GetTextBuf(text);
    PasteStr(e, field, text);
}

void TPropertyEditorZKV::PasteStr(TElementoGPS& e, TEnumCampo field, const DString& text) {
    if (!Verifica_Elem_Modificable(&e, field)) return;
    // No control opens here, but RefusesNumber and Modifica_Campo_Global2 work on these three
    // members, so they are set as for an edit.
    element_ = &e;
    field_ = field;
    magnitude_ = e.Magnitud_Campo(field);
    if (RefusesNumber(text)) return;
    TValCampo val = TypedNumber(text, field_, magnitude_);
    const TPuntoCoord before = PlaceOfWaypoint(e);
    int steps = 0;
    // A place isn't taken from the typed number: the value is fetched again together with its
    // point object, and that object is altered directly.
    if (magnitude_ == MAG_Coordinate) {
        TPuntoGrados p;
        DString error;
        if (!p.LeeEx(text, error)) return;
        e.Retorna_Val_Campo_Global1(field, val, false, true);
        auto* point = static_cast<TPuntoCoord*>(val.objeto);
        if (!point) return;
        // Stands after the last early return and before the point changes: an unreadable text
        // leaves no undo step, and the step holds the old place.
        steps = RememberElement(e);
        point->SetDegrees(p.x, p.y);  // a pasted text tells no altitude
        point->Convierte_Datum(Config->Coordenadas.DatumDisplay, -1);
        TCoordsManager::HasMoved(e, *point);
    }
    Modifica_Campo_Global2(val, true);
    // Steps stay 0 for every magnitude but a coordinate, so the way follows only when the place
    // itself was pasted.
    if (steps) TakeWayAlong(e, before);
}

// ---- Opening

bool TPropertyEditorZKV::Activate(const TRectIG& r, TElementoGPS* e, TEnumCampo field, TControl& parent,
                                  TVisor_VarnoGPS* view, int key) {
    // The former edit must end while element_, field_ and magnitude_ still describe it; later its
    // text would be written to the new field.
    ControlExit();
    // The order matters: Verifica_Elem_Modificable turns down a null element before HasEditor is
    // given a reference to it.
    if (!Verifica_Elem_Modificable(e, field) || !HasEditor(*e, field)) return false;
    view_ = view;
    parent_ = &parent;
    element_ = e;
    field_ = field;
    magnitude_ = e->Magnitud_Campo(field);
    if (key && !AcceptsKey(magnitude_, field)) return false;
    TValCampo val;
    e->Retorna_Val_Campo_Global1(field, val, false, true);
    // Comes before the choice by magnitude, because being a list of fields is a trait of the field
    // that no case below tests.
    if (EditFieldList()) return true;
    switch (magnitude_) {
        case MAG_CommandField:
            return RunButton();
        case MAG_Path:
            // True even if the user cancels, here and for files: the request has been dealt with.
            // RunButton and RunDialog report their own outcome instead.
            return ChooseFolder(val), true;
        case MAG_FileName:
        case MAG_Picture:
        case MAG_Icon3D:
            return ChooseFile(val), true;
        case MAG_Angle:
        case MAG_Percentage:
        case MAG_Transparency:
            // Only a digit starts typing here: '4' opens the text box with "4", a minus sign opens
            // nothing, and without a key the slider comes.
            if (key && (key < '0' || key > '9')) return false;
            key ? OpenText(r, val.texto, key) : OpenBar(r, val, SliderEnd(magnitude_));
            break;
        case MAG_TimeOfDay:
        case MAG_Time:
            OpenDate(r, val, dtkTime);
            break;
        case MAG_Date:
            OpenDate(r, val, dtkDate);
            break;
        default:
            if (WantsDialog(magnitude_)) return RunDialog(val);
            if (field == CAMPO_NavNextSymbol) return ChooseFile(val), true;
            if (!OpenList(r, val))
                OpenText(r, val.texto, key);
            else if (key && combo_->Style == csDropDown) {  // where one may also type
                // The key replaces the text of the list, and the cursor goes behind it so that the
                // next letters follow on.
                combo_->wxOwnerDrawnComboBox::SetValue(wxString(wxUniChar(key)));
                combo_->SetInsertionPointEnd();
            }
    }
    return true;
}

// False: the field is no list of fields.
bool TPropertyEditorZKV::EditFieldList() {
    // The dialog works on the lists whose pointers the element hands out, so there is no value to
    // write afterwards, only the change to report. A cancel still gives true: the field was a
    // list.
    TstringConfig* offered = nullptr;
    TstringConfigRtng* chosen = nullptr;
    if (!element_->Get_DataField_List(field_, offered, chosen)) return false;
    if (TForm_Seleccion_Campos().Ejecuta_Generico(*offered, *chosen)) Changed(), Modificado_Objetos(nullptr);
    return true;
}

// False without a main window or with a negative command number; then nothing runs.
bool TPropertyEditorZKV::RunButton() {
    DString param;
    const int command = element_->GetComandaCampo(field_, param);
    if (command < 0 || !MainWindow) return false;
    MainWindow->Ejecuta_Comanda(command, param);
    return true;
}

bool TPropertyEditorZKV::RunDialog(TValCampo& val) {
    const PropertyDialog dialog = Dialogs[magnitude_];
    const TPuntoCoord before = PlaceOfWaypoint(*element_);
    // Steps for undo are taken before the dialog starts, for a font or a value with an object. If
    // the dialog is cancelled, the loop below withdraws them one by one.
    int steps = val.objeto || magnitude_ == MAG_Font ? RememberElement(*element_) : 0;
    if (!dialog(*element_, field_, val)) {
        for (; steps > 0 && element_; steps--) OpenData()->undo.UndoCancel(*element_);
        return false;
    }
    Modifica_Campo_Global2(val, true);
    // The element is tested again after the dialog and after the write, as neither is taken to
    // leave it alive.
    if (element_ && magnitude_ == MAG_Coordinate) element_->TeModifique();
    if (element_ && steps) TakeWayAlong(*element_, before);
    return true;
}

bool TPropertyEditorZKV::ChooseFolder(TValCampo& val) {
    DString title;
    Nombre_Campo(field_, title, 1);
    if (!SelectDirectory(nullptr, title, val.texto)) return false;
    Modifica_Campo_Global2(val, true);
    if (element_) element_->TeModifique();
    return true;
}

bool TPropertyEditorZKV::ChooseFile(TValCampo& val) {
    // Fields with a file type of their own are tried first, then the magnitude. What matches
    // nothing stays TA_Cualquiera, among it a picture in the slots from CAMPO_AttachmentSlot0 to
    // CAMPO_AttachmentSlot10.
    ETipoArchivo type = TA_Cualquiera;
    const char* title = "";
    if (field_ == CAMPO_TrackPolar)
        type = TA_Polares;
    else if (field_ == CAMPO_WaypointsDatabaseName)
        type = TA_DBF;
    else if (field_ == CAMPO_AlarmSoundFile)
        type = TA_Sonidos;
    else if (magnitude_ == MAG_Icon3D)
        type = TA_Iconos3D;
    else if (field_ == CAMPO_NavNextSymbol ||
             (magnitude_ == MAG_Picture &&
              (field_ < CAMPO_AttachmentSlot0 || field_ > CAMPO_AttachmentSlot10)))
        type = TA_ImagenExportar, title = PtrIdiomaDef->Menu[138];  // "Choose a picture"

    // The dialog starts in the folder of the present file. A web address has none, so it counts as
    // empty.
    DString folder = IsWebAddress(val.texto.View()) ? DString() : TStringNomFitx(val.texto).Obten_Carpeta();
    // The program brings some of these, which stand in folders of their own.
    const bool ownFolder = type == TA_Polares || type == TA_Sonidos || type == TA_Iconos3D;
    // Without a folder so far, that of the file which holds the element serves, provided the file
    // exists. Types with folders of their own skip this and pass the empty folder on.
    const TElementoGPS* file = ownFolder ? nullptr : element_->GetPersistentElem();
    if (!folder.strlen() && file && TFitxUtils::Verifica_Existencia_Archivo(file->nombre))
        folder = file->nombre.Obten_Carpeta();
    TStringNomFitx name;
    if (!Get_Nombre_Archivo(type, name, GNA_Abrir, title, nullptr, folder)) return false;
    val.texto = name;
    Modifica_Campo_Global2(val, true);
    return true;
}

// ---- Controls

void TPropertyEditorZKV::OpenText(const TRectIG& r, const DString& text, int key) {
    // Asked before Create fills memo_: handlers are added once per control, or each opening would
    // add another set and one key would be handled several times.
    const bool fresh = !memo_;
    TMemo* memo = Create(memo_, *parent_);
    if (fresh) {
        memo->OnExit.AddEvent_RunTime(UEventFuncts(&TPropertyEditorZKV::MemoExit, this));
        memo->OnKeyDown.AddEvent_RunTime(UEventFuncts(&TPropertyEditorZKV::MemoKeyDown, this));
        memo->OnChange.AddEvent_RunTime(UEventFuncts(&TPropertyEditorZKV::MemoChange, this));
    }
    // The text of the field, not the refused one that may be shown below: ReadText compares with
    // it, and Escape brings it back.
    previousText_ = text;
    const TElementoGPS *const edited = element_, *const former = refused_.element;
    // A text that was refused comes back when the same field of the same element is opened again,
    // so that it can be corrected instead of typed anew.
    const bool again = former && former == edited && refused_.field == field_;
    wxString shown = again ? refused_.text : text;
    if (key && magnitude_ != MAG_Memo)
        shown.clear();  // a letter takes the place of a name, but not of a note
    if (key) shown += wxUniChar(key);
    // ChangeValue, unlike SetValue, sends no text event, so filling the box isn't taken for
    // typing. It also precedes PlaceMemo, which measures the text.
    memo->ChangeValue(shown);
    memoPlace_ = r;
    PlaceMemo();
    memo->Show();
    memo->wxTextCtrl::SetFocus();
    if (key || magnitude_ == MAG_Memo)  // there Return would put a new line in the place of all
        memo->SetInsertionPointEnd();
    else
        memo->SelectAll();
}

// A text of several lines has room for one more, so that the toolkit needn't scroll as one writes.
void TPropertyEditorZKV::PlaceMemo() {
    constexpr int kLeastLines = 3, kFrame = 6;
    TRectIG r = memoPlace_;
    if (magnitude_ != MAG_Memo) return PlaceParts(*memo_, r);
    const int lines = WrappedLines(*memo_, memo_->GetValue() + "\n", r.Ancho() - kFrame);
    // Five lines of 16 make 5 * 16 + 6 = 86, so a row from 100 to 120 gets a box from 100 to 186.
    // In a window 150 high, 36 are below the edge and the box moves up to 64 to 150. If it would
    // pass the top, it starts at 0 and is cut to the window's height.
    const int height = std::max(lines, kLeastLines) * memo_->GetCharHeight() + kFrame;
    r.bottom = std::max(r.bottom, r.top + height);
    const int below = std::max(r.bottom - parent_->Window()->GetClientSize().y, 0);
    r.top = std::max(r.top - below, 0);
    r.bottom -= below;
    const bool grows = r.Alto() > memo_->GetSize().y;
    PlaceParts(*memo_, r);
    if (grows)  // it has scrolled for what was pasted into the smaller box
        memo_->CallAfter([memo = memo_] {
            // Runs once the pending events are done and the new size holds. The box is held weakly
            // because it may be destroyed by then. Going to the start and back to the cursor makes
            // it scroll afresh.
            if (memo) memo->ShowPosition(0), memo->ShowPosition(memo->GetInsertionPoint());
        });
}

void TPropertyEditorZKV::OpenBar(const TRectIG& r, const TValCampo& val, int max) {
    const bool fresh = !bar_;
    TTrackBar* bar = Create(bar_, *parent_);
    if (fresh) {
        bar->OnChange.AddEvent_RunTime(UEventFuncts(&TPropertyEditorZKV::TrackBarChange, this));
        bar->Bind(wxEVT_CHAR_HOOK, &TPropertyEditorZKV::OnKeyOfFollowed, this);
        EndWhenLeft(*bar);
    }
    TRectIG place = r;
    // The slider starts 4 to the right of the printed value, but keeps at least 20 of width: in a
    // row from 100 to 200, a text of 30 puts it at 134, one of 90 at 180.
    place.left = std::min(r.left + parent_->Window()->GetTextExtent(val.texto).x + 4, r.right - 20);
    // A slider taller than the row grows over both edges alike: 30 against 20 gives (30 - 20 + 1)
    // / 2 = 5 on each side.
    place.Inflate(0, std::max(bar->GetBestSize().y - place.Alto() + 1, 0) / 2);
    PlaceParts(*bar, place);
    bar->Min = 0;
    bar->Max = max;
    // The start is kept after clamping, so it is a position the slider can return to; ControlExit
    // compares with it.
    bar->Position = barStart_ = std::clamp(val.AsInteger(), 0, max);
    bar->Show();
    bar->wxSlider::SetFocus();
}

void TPropertyEditorZKV::OpenDate(TRectIG r, const TValCampo& val, TDateTimeKind type) {
    const bool fresh = !date_;
    TDateTimePicker* date = Create(date_, *parent_);
    if (fresh) {
        date->Bind(wxEVT_CHAR_HOOK, &TPropertyEditorZKV::OnKeyOfFollowed, this);
        EndWhenLeft(*date);
    }
    r.Inflate(0, 4);
    date->SetKind(type);
    // A narrow row widens to the left: from 150 to 250 there is only 100, so the picker starts at
    // 250 - 140 = 110, and never left of 0.
    r.left = std::max(std::min(r.left, r.right - kDateWidth), 0);
    PlaceParts(*date, r);
    TTemps t(val.valor);
    // A value up to 1 stands for no date, and the picker then starts from the present moment.
    if (val.valor <= 1) t.Set_Ahora();  // see OnKeyOfFollowed
    date->SetTemps(t);
    // Read back from the picker instead of copied from t: whatever the picker drops from a time
    // then doesn't look like a change in ReadDate.
    date->GetTemps(previousDate_);
    date->Show();
    date->wxPanel::SetFocus();
}

// Tab or a click elsewhere in the window ends the edit; a list or a dialog that the control opens doesn't.
void TPropertyEditorZKV::EndWhenLeft(wxWindow& control) {
    control.Bind(wxEVT_KILL_FOCUS, [this, &control](wxFocusEvent& e) {
        e.Skip();
        // While focus is being lost the new holder isn't settled yet, so the question waits until
        // the event is over.
        control.CallAfter([this] {
            wxWindow* const focus = wxWindow::FindFocus();
            if (!focus || wxGetTopLevelParent(focus) != wxGetTopLevelParent(parent_->Window())) return;
            // Focus on a part within one of the controls still belongs to the edit, so the parents
            // are climbed too.
            for (const wxWindow* w = focus; w; w = w->GetParent())
                if (w == combo_ || w == bar_ || w == date_ || w == memo_) return;
            ControlExit();
        });
    });
    // A compound control gives the focus to its children, and this event doesn't travel up to the
    // parent, so each child needs the handler as well.
    for (wxWindow* child : control.GetChildren()) EndWhenLeft(*child);
}

void TPropertyEditorZKV::MemoKeyDown(TvclObject*, unsigned short& key, TShiftState) {
    if (key != KeyEscape && (key != KeyEnter || magnitude_ == MAG_Memo)) return;  // there it begins a line
    if (key == KeyEscape) memo_->ChangeValue(previousText_);  // the text that was there stays
    // Zero marks the key as used, so it goes no further.
    key = 0;
    ControlExit();
}

// Writes a value while the slider moves and keeps the whole drag as one undo action. Going from 20
// over 35 to 50, the first call notes 20 and makes new steps, the later ones join the last step,
// and a single undo leads back to 20.
void TPropertyEditorZKV::Follow(TValCampo val) {
    if (!element_) return;
    TDatos_VarnoGPS* const document = OpenData();
    const auto actions = [document] { return document ? document->undo.Numero() : 0; };
    // A count of actions other than the one noted means the history changed between two moves;
    // joining the last step would then alter a foreign one, so a new edit begins.
    const bool begins = !follows_ || actions() != actions_;  // the user may have undone it meanwhile
    std::optional<CompleteEdit> complete;
    if (document && (begins || steps_))
        complete.emplace(document->undo, *element_,
                         begins ? CompleteEdit::NEW_Steps : CompleteEdit::WITH_LastStep);
    if (begins) {
        // GiveBack writes this value back without converting units, so it is fetched with other
        // flags than the text that Activate shows.
        element_->Retorna_Val_Campo_Global1(field_, before_ = {}, true, false);
        steps_ = document ? RememberField(*document, *element_, field_) : 0;
        // Counted after the steps were added, otherwise the next move would take them for someone
        // else's action.
        actions_ = actions();
        follows_ = true;
    }
    val.Cambia_Unidades_SI(field_);
    DString error;
    element_->Modifica_Campo_Global2(field_, val, error);
    Changed();
    if (MainWindow) MainWindow->InvalidateAll(nullptr);
}

// Compares the undo count with the one noted in Follow. With 5 noted, 4 means the user undid it
// and nothing is left to do, and 5 means the steps are still last and can be taken back. With 6
// something newer lies on top, so the old value is written instead, as it is when no steps were
// kept.
void TPropertyEditorZKV::GiveBack() {
    if (!follows_ || !element_) return;
    if (steps_ && OpenData()->undo.Numero() < actions_) return;  // the user has undone it already
    DString error;
    bool back = false;
    if (steps_ && OpenData()->undo.Numero() == actions_)
        while (steps_-- > 0) back = OpenData()->undo.TakeBack();
    if (!back && element_) element_->Modifica_Campo_Global2(field_, before_, error);
}

void TPropertyEditorZKV::OnKeyOfFollowed(wxKeyEvent& e) {
    const int key = e.GetKeyCode();
    const bool enter = key == WXK_RETURN || key == WXK_NUMPAD_ENTER;
    const bool calendar = date_ && date_->IsListOpen();
    // An open calendar keeps Escape for itself. Return closes the calendar below and ends the edit
    // as well.
    if (e.HasAnyModifiers() || (!enter && (key != WXK_ESCAPE || calendar))) return e.Skip();
    if (calendar) date_->CloseList();
    if (!enter) GiveBack();
    if (IsOpen(date_)) {
        TValCampo val;
        if (element_) element_->Retorna_Val_Campo_Global1(field_, val, false, true);
        // With the former date in the picker again, ReadDate finds no difference and writes
        // nothing.
        if (!enter)
            date_->SetTemps(previousDate_);
        else if (magnitude_ == MAG_Date && val.valor <= 1)
            previousDate_ = {};  // there was none, so today is a change
    }
    ControlExit();
}

void TPropertyEditorZKV::TrackBarChange(TvclObject*) {
    // Setting the range and position in OpenBar may raise this event too, but the slider is still
    // hidden then, so nothing is written before the user moves it.
    if (!IsOpen(bar_)) return;
    const int position = bar_->Position;
    TValCampo val(position, DString() << position, nullptr);
    // The position is in the default unit of the magnitude; Follow needs to know that to convert
    // it to SI.
    val.unidad = Unidades.Unidad_Por_Defecto(magnitude_);
    Follow(val);
}

// True means the user has been told already, so the caller just stops. An empty text passes, so a
// number can be cleared.
bool TPropertyEditorZKV::RefusesNumber(const DString& text) {
    if (!WantsNumber(magnitude_) || !text.strlen() || StartsNumber(text, magnitude_)) return false;
    ShowError(DString().Dsprintf(PtrIdiomaDef->Opciones[300], text.c_str()));  // ""%s" is not a number."
    return true;
}

// Who presses Return to leave a text of several lines adds one, also to the empty text of several elements
// that differ.
static DString WithoutLastLines(DString text) {
    text.Saca_Returns_AntesDespues();
    return text;
}

void TPropertyEditorZKV::ReadText() {
    const DString text(memo_->GetValue());
    refused_ = {};
    if (WithoutLastLines(text) == WithoutLastLines(previousText_)) return;
    // Noted as refused before any check and forgotten only when the write succeeds, so every way
    // of failing leaves the text for OpenText to show again.
    refused_ = {element_, field_, text};
    if (RefusesNumber(text)) return;
    TValCampo val = TypedNumber(text, field_, magnitude_);
    if (const int end = SliderEnd(magnitude_); end && (val.valor < 0 || val.valor > end))
        (val.texto = "") << int(val.valor = std::clamp<double>(val.valor, 0, end));
    if (Modifica_Campo_Global2(val, true)) refused_ = {};
}

// A text the picker couldn't read gives a message and leaves the field as it was; so does an
// unchanged date, without a message.
void TPropertyEditorZKV::ReadDate() {
    if (const DString refused(date_->Refused()); refused.strlen()) {
        // ""%s" is no date. Write day, month and year, as in 31-12-2026."
        // ""%s" is no time of day. Write hours and minutes, as in 09:30."
        const char* const text = PtrIdiomaDef->Opciones[magnitude_ == MAG_Date ? 20110 : 20111];
        return ShowError(DString().Dsprintf(text, refused.c_str()));
    }
    TTemps t;
    date_->GetTemps(t);
    if (t == previousDate_) return;
    TValCampo val(t.Segs1970(), "", nullptr);
    t.A_str_aaaa_mm_dd_hora(val.texto);
    // Doesn't report the change, because ControlExit calls Changed after it in any case.
    Modifica_Campo_Global2(val, false);
}

// Writes the text while the box stays open. The typed text then becomes the former one, so closing
// the box doesn't write or refuse it a second time, and Escape returns to it.
void TPropertyEditorZKV::TakeTyped() {
    if (!IsOpen(memo_)) return;
    const DString typed(memo_->GetValue());
    ReadText();
    previousText_ = typed;
}

void TPropertyEditorZKV::TakeAllTyped() {
    // Walks over a copy, since an editor that goes away takes itself out of all_ and would upset a
    // loop over the set itself.
    for (TPropertyEditorZKV* const editor : std::set(all_))
        if (all_.contains(editor)) editor->TakeTyped();  // the one before may have closed its window
}

bool TPropertyEditorZKV::IsActive() const {
    return IsOpen(memo_) || IsOpen(combo_) || IsOpen(bar_) || IsOpen(date_);
}

void TPropertyEditorZKV::Resize(const TRectIG& r) {
    // The new row is stored, not just used, because PlaceMemo works out the height and position
    // from memoPlace_ each time.
    if (IsOpen(memo_)) memoPlace_ = r, PlaceMemo();
    if (IsOpen(combo_)) PlaceParts(*combo_, r);
    if (IsOpen(bar_)) PlaceParts(*bar_, r);
}

void TPropertyEditorZKV::ControlExit() {
    // Hiding a control or showing a message can move the focus and lead back here. Each control is
    // therefore hidden before it is read, and the nested call finds nothing open and returns.
    if (!IsActive()) return;
    // The keys go to the table again, unless the user has gone elsewhere.
    wxWindow *window = parent_->Window(), *focus = wxWindow::FindFocus();
    while (focus && focus != window) focus = focus->GetParent();
    // After the climb, focus is null if it was outside the parent window, and then it is left
    // where the user put it. keysGoTo takes precedence over the parent, for this one time.
    if (wxWindow* const next = keysGoTo ? keysGoTo.get() : parent_->Window(); focus) next->SetFocus();
    keysGoTo = nullptr;
    if (IsOpen(memo_)) {
        Close(memo_);
        ReadText();
    }
    if (IsOpen(combo_)) {
        Close(combo_);
        LeeCombo();
    }
    if (IsOpen(date_)) {
        Close(date_);
        ReadDate();
        Changed();
    }
    if (IsOpen(bar_)) {
        Close(bar_);
        // A slider moved from 40 to 60 and back to 40 leaves neither a change nor an undo action.
        if (bar_->Position == barStart_) GiveBack();  // nothing has changed in the end
        // Set only if the slider wrote something. Resetting it makes the next edit note its own
        // starting value.
        if (std::exchange(follows_, false)) Modificado_Objetos(element_);
        Changed();
    }
}
