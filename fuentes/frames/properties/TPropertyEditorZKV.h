#pragma once
#include <functional>
#include <map>
#include <set>

#include <wx/weakref.h>

#include "base/TTemps.h"
#include "base/TUnidades.h"
#include "drawing/TFontIG.h"
#include "elements/fields/TValCampo.h"
#include "elements/lifetime/RefElemento.h"
#include "vcl/controls/DateRichColour.h"
#include "vcl/controls/Panels.h"
#include "vcl/forms/Forms.h"
#include "vcl/lists/Lists.h"

class IDCcoord;
class TVisor_VarnoGPS;

// Edits one field of an element in place, over a row of a property table or a cell of a list: with a text
// box, a list, a slider, a date, or in a dialog, as suits the field's magnitude. Main thread only.
//
// One control is open at a time. Its value is written when the edit ends, that of lists at each choice. What
// is no number, date or time where one is due is told, and the old value stays. The element follows a slider
// at once; all that happens until the edit ends is one action for undo, and Escape gives it back.
class TPropertyEditorZKV : public TwxVCLform {
public:
    // Dialogs for magnitudes that other rooms know (coordinates, projections ...): they change the value and
    // answer true, or false when the user cancels. A field whose dialog isn't here can't be edited.
    using PropertyDialog = std::function<bool(TElementoGPS& e, TEnumCampo field, TValCampo& val)>;
    static inline std::map<TEnumTipoMagnitudes, PropertyDialog> Dialogs;
    static bool HasEditor(TElementoGPS& e, TEnumCampo field);
    static bool HasList(TElementoGPS& e, TEnumCampo field);  // one chooses from it

    TPropertyEditorZKV();
    ~TPropertyEditorZKV() override;
    void DeclareControls() override {}

    std::function<void()> onChange;  // a value was written, or an edit has ended
    wxWeakRef<wxWindow> keysGoTo;    // when the edit that is open now ends; else to the table

    // Opens the editor at a place of `parent`. `key`: the letter or digit with which the user began to type;
    // 0: none. False: nothing opened, and nothing was done.
    bool Activate(const TRectIG& r, TElementoGPS* e, TEnumCampo field, TControl& parent,
                  TVisor_VarnoGPS* view, int key);
    void ControlExit();          // ends the edit and writes its value
    void TakeTyped();            // writes the text as it is now, and goes on
    static void TakeAllTyped();  // in all windows
    bool IsActive() const;
    void Resize(const TRectIG& r);

    static bool Verifica_Elem_Modificable(TElementoGPS* e, TEnumCampo field);  // asks before a signature goes
    void Paste(TElementoGPS& e, TEnumCampo field);                             // the clipboard's text
    void PasteStr(TElementoGPS& e, TEnumCampo field, const DString& text);

private:
    bool Modifica_Campo_Global2(TValCampo& val, bool tell);  // false: the value was refused
    void Changed() {
        if (onChange) onChange();
    }
    IDCcoord* Context() const;  // of the map view, or null
    bool EditFieldList();
    bool RunButton();
    bool RunDialog(TValCampo& val);
    bool ChooseFolder(TValCampo& val);
    bool ChooseFile(TValCampo& val);

    // Controls
    void OpenText(const TRectIG& r, const DString& text, int key);
    void OpenBar(const TRectIG& r, const TValCampo& val, int max);
    void OpenDate(TRectIG r, const TValCampo& val, TDateTimeKind type);
    void CreateCombo(TRectIG r, bool drawn);
    void EndWhenLeft(wxWindow& control);
    void PlaceMemo();
    void MemoExit(TvclObject*) { ControlExit(); }
    void MemoChange(TvclObject*) { PlaceMemo(); }
    void MemoKeyDown(TvclObject*, unsigned short& key, TShiftState);
    void Follow(TValCampo val);
    void GiveBack();
    void OnKeyOfFollowed(wxKeyEvent& e);
    void TrackBarChange(TvclObject*);
    bool RefusesNumber(const DString& text);
    void ReadText();
    void ReadDate();

    // Lists of values (PropertyLists.cpp)
    bool OpenList(const TRectIG& r, const TValCampo& val);  // false: the field has none
    void Rellena_Combo_Valores(const TValCampo& val);
    void Rellena_Combo_Despegues(const TRectIG& r, const DString& value);
    void Lee_Edit_Combo();
    void Rellena_Combo_Colores(const DString& value);
    void Rellena_Combo_Zooms(double scale);
    void Rellena_Combo_Iconos(const DString& value);
    void Rellena_Combo_Relleno(int style, bool withNone);
    void Rellena_Combo_Tipo_Lineas(const TValCampo& val, bool withPatterns, bool withTexture);
    int Combo_AddObject(const DString& text, double datum, TDibIG* dib = nullptr);
    void Anyade_Color(const TColorIG& color, bool choose, const char* name = nullptr);
    void Anyade_Color_Sistema(int code);
    void Combo_SetSelection(int i);
    void Combo_Activate();
    void ShowComboPupup(void*);
    void ComboChange(TvclObject*);
    void ComboDrawItem(TControl*, int i, const TRectIG& r, TOwnerDrawState state);
    void ComboBoxKeyDown(TvclObject*, unsigned short& key, TShiftState);
    void GiveUpChoice();
    bool FindLetter(char letter, int from);
    void LeeCombo();
    void WriteColour(const DString& entry);
    void Muestra_Dlg_Color();

    static inline std::set<TPropertyEditorZKV*> all_;
    TVisor_VarnoGPS* view_ = nullptr;
    TControl* parent_ = nullptr;
    RefElemento element_;
    TEnumCampo field_{};
    TEnumTipoMagnitudes magnitude_ = MAG_None;
    DString previousText_;
    struct {
        RefElemento element;
        TEnumCampo field{};
        DString text;
    } refused_;                    // what was typed last, to be mended
    TTemps previousDate_;          // that the user has found there
    int barStart_ = 0;             // where the slider stood at first
    bool follows_ = false;         // the element has followed it
    TValCampo before_;             // its value until then
    int steps_ = 0, actions_ = 0;  // pushed for undo by that, and all that there were then

    // Made when first needed, the list for each edit. They go with the window that they lie on.
    wxWeakRef<TMemo> memo_;
    TRectIG memoPlace_;  // that it was given
    wxWeakRef<TComboBox> combo_;
    wxWeakRef<TTrackBar> bar_;
    wxWeakRef<TDateTimePicker> date_;
    VectorP<TValCampo> values_{10, 100};  // the list's entries
    int last_ = -1;                       // the entry that was chosen last
    DString textureEntry_ = "Select a BMP Texture";
    TFontIG listFont_;
    std::unique_ptr<TColorDialog> colorDialog_;
};
