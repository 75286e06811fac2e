// The lists from which one chooses a field's value, and how their entries look.
#include <cmath>

#include "base/Platform.h"
#include "base/System.h"
#include "base/TRegistroUsuario.h"
#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDC.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/TElementoGPS.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/properties/TPropertyEditorZKV.h"
#include "geo/colours/FillStyles.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "vcl/painting/TCanvas.h"
#include "vcl/toolkit/TopWindows.h"
#include "view/MapScales.h"
#include "view/Messages.h"
#include "waypoints/TBasedatosDespegues.h"

namespace {

// The numbers of these keys in ComboBoxKeyDown's Windows key codes. Escape and space are compared
// there with the WXK_ names, which have the same numbers (27 and 32).
enum { KeyEnter = 13, KeyUp = 38, KeyDown = 40 };
// Two settings that merely share a number: the first goes to SetBkMode, the second is a format for
// DrawTextA.
enum { NoBackground = 4, Middle = 4 };
// The number LeeCombo gives a line whose texture was picked in the file dialog. The entry that
// opens the dialog has -1.
constexpr int kTextureData = -2;

bool IsWaypointIcon(int field) { return field == CAMPO_WaypointIcon || field == CAMPO_LineIcon; }

// Colours stand in the list as "^" and their number, perhaps with "|" and a name.
bool IsColour(const DString& entry) { return entry[0] == '^'; }

// Entry and looked-for value both go through this before they are compared, so neither side may
// skip it. FindLetter takes the first letter of the result.
DString IconName(const DString& entry) { return TStringNomFitx(entry).nom_fitx_sinext(); }

// Null for "No icon", which is thus never searched for as if it were a picture's name. Callers
// must be ready for null.
const TDibIG* IconOf(const TValCampo& entry) {
    if (entry.dib || entry.texto == PtrIdiomaDef->Balizas[26]) return entry.dib;  // "No icon"
    return CacheBMP->Carga_DIB_searching(entry.texto, true);
}

// Changes only a to z; other characters come back as they are.
char Upper(int c) { return char(c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c); }

// The pen has the colour, too, as Rectangle draws its outline with it.
void Fill(IDC& dc, const TRectIG& r, const TColorIG& color) {
    dc.SetPen(color);
    dc.SetBrush(color);
    dc.Rectangle(r);
}

// Where a track begins. No element, an element of another type or a track without a valid point
// gives an unset coordinate, which Lee_Edit_Combo recognises with Rellenado().
TPuntoCoord StartOf(const TElementoGPS* e) {
    const auto* track = dynamic_cast<const TVolGPS*>(e);
    TPuntoCoord start;
    return track && track->Primer_Punto_ValidoXY(start) ? start : TPuntoCoord();
}

}  // namespace

// ---- Filling

int TPropertyEditorZKV::Combo_AddObject(const DString& text, double datum, TDibIG* dib) {
    // The number passes through a float, exact for whole numbers only up to 16777216. WriteColour
    // reads a colour from the text instead, which keeps all its digits. The index returned is the
    // entry's place in values_ and, later, in the box.
    values_.Anyade(new TValCampo(float(datum), text, dib));
    return values_.Numero() - 1;
}

// Only notes the index: the box doesn't exist yet while the list is filled. CreateCombo shows it
// as chosen, and LeeCombo takes the same index to mean "nothing changed".
void TPropertyEditorZKV::Combo_SetSelection(int i) { last_ = i; }

// The known take-off sites, the nearest first; another one may be typed.
void TPropertyEditorZKV::Rellena_Combo_Despegues(const TRectIG& r, const DString& value) {
    VectorS<DString> names, labels;
    BasedatosDespegues.Obten_Todos(names, labels, StartOf(element_), true);
    // Made while values_ is still empty, so that CreateCombo adds no entries and the loop can put
    // in the labels instead of the bare names. Label i and name i must stay in step, as
    // Lee_Edit_Combo finds the name by the label's index.
    CreateCombo(r, false);
    for (int i = 0; i < names.Numero(); i++) {
        Combo_AddObject(names[i], i);
        combo_->Items->Add(labels[i]);
    }
    // Remembering the text that stands there at the start lets Lee_Edit_Combo see whether anything
    // was changed.
    combo_->ChangeValue(previousText_ = value);
    combo_->TControl::Visible = true;
    combo_->wxOwnerDrawnComboBox::SetFocus();
}

// Turns the box's text into a site's name: a label from the list gives the name at the same index,
// other text is taken as typed. Writes it only if it differs from the last one, then may offer to
// remember the site.
void TPropertyEditorZKV::Lee_Edit_Combo() {
    const int chosen = combo_->FindString(combo_->GetValue(), true);
    // Text that matches no label counts only once the box is hidden.
    if (chosen < 0 && combo_->IsShown()) return;  // it is still being typed
    const DString name = values_.Existe(chosen) ? values_[chosen].texto : DString(combo_->GetValue());
    // Stores the new name and compares the old one in one step, so that a second call with the
    // same text neither writes nor asks again.
    if (std::exchange(previousText_, name) == name) return;
    TValCampo val(0, name, nullptr);
    Modifica_Campo_Global2(val, true);
    // The question needs a name, a valid first point and a site that Busca_Despegue doesn't find
    // for the two of them.
    const TPuntoCoord start = StartOf(element_);
    if (name.strlen() && start.Rellenado() && !BasedatosDespegues.Busca_Despegue(start, name) &&
        AskYesNo(WithName(PtrIdiomaDef->Vuelos[163], name)))  // "Add %s to the known starting places?"
        BasedatosDespegues.Anyade_Despegue(start, name);
}

// Fills values_ and last_ by the kind of value, and only then makes the box, since CreateCombo
// copies both into it. False means the field has no list; no box has been made then.
bool TPropertyEditorZKV::OpenList(const TRectIG& r, const TValCampo& val) {
    values_.Vacia();
    last_ = -1;
    if (field_ == CAMPO_TrackStartingPlace) return Rellena_Combo_Despegues(r, val.texto), true;
    // Whether ComboDrawItem paints the entries, or the box shows them as plain text.
    bool drawn = true;
    switch (magnitude_) {
        case MAG_Color:
            Rellena_Combo_Colores(val.texto);
            break;
        case MAG_MapScale:
            Rellena_Combo_Zooms(val.valor);
            break;
        case MAG_Icon:
            Rellena_Combo_Iconos(val.texto);
            break;
        case MAG_FillStyle:
            Rellena_Combo_Relleno(val.AsInteger(), field_ == CAMPO_LineFillStyle);
            break;
        case MAG_LineStyle:
            Rellena_Combo_Tipo_Lineas(val, field_ == CAMPO_LineStyle, field_ == CAMPO_TrackLineStyle);
            break;
        case MAG_Boolean:
            for (const auto& word : {TIdiomaWindows::No, TIdiomaWindows::Yes}) {
                DString t = word.c_str();
                t.Elimina_Umpersand();
                // Numero() is read before the entry is added, so "No" gets 0 and "Yes" gets 1.
                Combo_AddObject(t, values_.Numero());
            }
            Rellena_Combo_Valores(val);
            drawn = false;
            break;
        default:
            if (!element_->Get_Lista_Campo(Context(), field_, values_)) return false;
            Rellena_Combo_Valores(val);
            drawn = false;
    }
    // With last_ at -1 the box opens with nothing chosen, and LeeCombo, which passes over the
    // entry at last_, writes whichever one is picked.
    const bool several = dynamic_cast<const TElementoGPSMultipleProps*>(&*element_);
    // Where they differ, any entry is a change; and a visit may end as the last one did.
    if ((several && (!val.comun || !val.texto.strlen())) || field_ == CAMPO_WaypointVisit) last_ = -1;
    CreateCombo(r, drawn);
    Combo_Activate();
    return true;
}

// Looks through all numbers first and compares texts only when no number fits. The first match
// wins; without one last_ stays as it was. The tolerance lets 0.1 match an entry that went through
// a float and became 0.1000000015.
void TPropertyEditorZKV::Rellena_Combo_Valores(const TValCampo& val) {
    for (const bool byNumber : {true, false})
        for (int i = 0; i < values_.Numero(); i++)
            if (byNumber ? std::abs(values_[i].valor - val.valor) < 1e-6 : values_[i].texto == val.texto)
                return Combo_SetSelection(i);
}

// Colour 255 with the name "Red" becomes "^255|Red", without a name "^255". IsColour,
// ComboDrawItem and WriteColour rely on this form.
void TPropertyEditorZKV::Anyade_Color(const TColorIG& color, bool choose, const char* name) {
    DString entry = "^";
    entry << color.color;
    if (name) entry << "|" << name;
    const int i = Combo_AddObject(entry, color.color);
    if (choose) Combo_SetSelection(i);
}

void TPropertyEditorZKV::Anyade_Color_Sistema(int code) {
    TColorIG color;
    color.LeeColorSistemaWin(code);
    DString name;
    color.GetColorName(name);
    // Not chosen here: a current value that isn't among the predefined colours has its own entry
    // further up.
    Anyade_Color(color, false, name);
}

void TPropertyEditorZKV::Rellena_Combo_Colores(const DString& value) {
    const int field = field_;
    // "Transparent"
    const char* none = field == CAMPO_WaypointBackgroundColour ? PtrIdiomaDef->DudazUZI[54]
                       : field == CAMPO_LineColour || field == CAMPO_LineFillColour
                           ? PtrIdiomaDef->Mapas[164]                                       // "Not set"
                       : field == CAMPO_MapTransparentColour ? PtrIdiomaDef->DudazUZI[163]  // "None"
                                                             : nullptr;
    // The call in the condition is there to add the entry; its index is 0, as OpenList has just
    // emptied the list.
    if (none && Combo_AddObject(none, 0) >= 0 && value == none) Combo_SetSelection(0);

    // Read with 64 bits and cut to 32, because WriteColour writes colours as signed numbers:
    // "-2147483643" becomes 2147483653 again.
    const TColorIG current = uint32_t(value.atoi64());
    const TColorIG *start = TColoresIG::predeterminados,
                   *end = start + TColoresIG::num_colores_predeterminados;
    // A colour of the user's own gets an entry before the predefined ones, so that the box can
    // show it. When the word above was chosen, there is no colour to show.
    if (last_ < 0 && std::find(start, end, current) == end) Anyade_Color(current, true);
    for (const TColorIG* c = start; c != end; c++) Anyade_Color(*c, last_ < 0 && *c == current);
    // WriteColour knows this entry by its text, so both must use the same string.
    Combo_AddObject(PtrIdiomaDef->DudazUZI[119], 0);  // "Other colour..."
    if (Registro.EsModoProto())
        for (const int code : {15, 5, 8, 13, 14, 7, 4}) Anyade_Color_Sistema(code);
}

void TPropertyEditorZKV::Rellena_Combo_Zooms(double scale) {
    const bool finest = field_ == CAMPO_MapShowFromScale || field_ == CAMPO_LayerShowFromScale;
    Crea_Lista_Escalas_Norm(Context(), values_, scale, finest);
    Rellena_Combo_Valores(TValCampo(scale, "", nullptr));
}

// Gathers the icons for the kind of element, puts "No icon" in front of waypoint icons, then
// numbers the entries and chooses the one that matches the value.
void TPropertyEditorZKV::Rellena_Combo_Iconos(const DString& value) {
    bool ofWaypoints = false;
    switch (int(field_)) {
        case CAMPO_TrackIcon:
            CacheBMP->Get_Lista_Iconos_Tracks(values_, true);
            break;
        case CAMPO_MobileIcon:
            CacheBMP->Get_Lista_Iconos_Pointers(values_, true);
            break;
        case CAMPO_NavIcon:
            CacheBMP->Get_Lista_Iconos_PuntTracks(values_, true);
            break;
        default:
            // A list from the element itself goes before the icon pack and the general list, and
            // gets no "No icon" added.
            if (element_->Get_Lista_Campo(Context(), field_, values_)) break;
            ofWaypoints = true;
            TStringNomFitx pack = element_->GetPathIcons();
            // A zip named without its full path is taken from "symbols".
            if (pack.es_extension("zip") && !pack.Path_Absoluto()) pack.Set_Path_ExeD("symbols");
            if (pack.strlen())
                CacheBMP->Get_Lista_Iconos(pack, values_, true, true);
            else
                CacheBMP->Get_Lista_Iconos_Wpts(values_, true, true);
    }
    const char* byDefault = PtrIdiomaDef->Balizas[26];  // "No icon"
    // Inserted at the front, and only if it isn't there already. An empty list stays empty.
    if (ofWaypoints && values_.Numero() && !(values_[0].texto == byDefault))
        values_.Anyade(new TValCampo(0, byDefault, nullptr), 0);
    DString lookedFor = value;
    lookedFor.Saca_Espacios_AntesDespues();
    lookedFor = IconName(lookedFor);
    for (int i = 0; i < values_.Numero(); i++) {
        // Numbered only now, since the insertion above has moved the entries. Case doesn't matter
        // in the comparison, and the first match is kept.
        values_[i].valor = i;
        if (last_ < 0 && IconName(values_[i].texto).Strcmpi(lookedFor) == 0) Combo_SetSelection(i);
    }
}

void TPropertyEditorZKV::Rellena_Combo_Relleno(int style, bool withNone) {
    if (withNone) Combo_AddObject(PtrIdiomaDef->Mapas[164], -1);  // "Not set"
    VectorS<DString> names;
    RetornaStringTexturas(names);
    for (int i = 0; i < names.Numero(); i++) Combo_AddObject(names[i], i);
    // Compared by number, not by place: with "Not set" in front, style 0 stands at index 1.
    for (int i = 0; i < values_.Numero(); i++)
        if (values_[i].AsInteger() == style) Combo_SetSelection(i);
}

void TPropertyEditorZKV::Rellena_Combo_Tipo_Lineas(const TValCampo& val, bool withPatterns,
                                                   bool withTexture) {
    CacheBMP->Get_Lista_PenStyles(values_, withPatterns);
    if (withTexture) {
        // Kept in a member because LeeCombo recognises the entry by this text and hands it on to
        // the file dialog.
        textureEntry_ = PtrIdiomaDef->Menu[876];  // "Choose a texture..."
        Combo_AddObject(textureEntry_, -1);
    }
    Rellena_Combo_Valores(val);
}

// ---- The list box

void TPropertyEditorZKV::CreateCombo(TRectIG r, bool drawn) {
    // There is one box at a time, so an earlier one goes first. Deleting a null pointer does
    // nothing.
    delete combo_.get();
    auto* combo = new TComboBox;
    combo_ = combo;
    // Only the take-off sites let one type; the other lists allow nothing but their entries.
    combo->Style = drawn                                ? csOwnerDrawFixed
                   : field_ == CAMPO_TrackStartingPlace ? csDropDown
                                                        : csDropDownList;
    // Taken before r grows: a row 22 high gives entries of 18 and a box of 30. r is a copy, so the
    // caller's rectangle stays.
    combo->ItemHeight = r.Alto() - 4;
    // Stays hidden while it is being filled; Combo_Activate or Rellena_Combo_Despegues shows it.
    combo->TControl::Visible = false;
    combo->Parent = parent_;
    r.Inflate(4, 4);
    combo->SetSize(r.left, r.top, r.Ancho(), r.Alto());
    combo->OnChange.AddEvent_RunTime(UEventFuncts(&TPropertyEditorZKV::ComboChange, this));
    combo->OnKeyDown.AddEvent_RunTime(UEventFuncts(&TPropertyEditorZKV::ComboBoxKeyDown, this));
    // The first click of a double one has opened the list; the second would close it.
    combo->Bind(wxEVT_COMBOBOX_CLOSEUP, [combo, opened = GetTickCountAdv()](wxCommandEvent& e) {
        // A list closed 200 ms after the box was made, with the left button down over the box, is
        // opened again. That waits for CallAfter, as the list is still closing during this event.
        constexpr unsigned kDoubleClickMs = 600;
        e.Skip();
        if (GetTickCountAdv() - opened < kDoubleClickMs && wxGetMouseState().LeftIsDown() &&
            combo->GetScreenRect().Contains(wxGetMousePosition()))
            combo->CallAfter([combo] { combo->DroppedDown = true; });
    });
    // A click beside the open list ends the edit, too: the next key would change the value unseen.
    combo->Bind(wxEVT_COMBOBOX_CLOSEUP, [this, combo](wxCommandEvent& e) {
        // Two handlers are bound to this event. Without Skip the one that runs first would keep it
        // from the other.
        e.Skip();
        if (!WithinMousePress() || combo->GetScreenRect().Contains(wxGetMousePosition())) return;
        combo->CallAfter([this, combo] {
            // Asked again, as the box may have been hidden between the event and this call; the
            // edit is over then.
            if (combo->IsShown()) ControlExit();
        });
    });
    // With its list open, Escape gives up the choice, too. Where one may also type, the text stays for that.
    combo->Bind(wxEVT_CHAR_HOOK, [this, combo](wxKeyEvent& e) {
        // This event comes before the box itself gets the key. With the list closed, Escape goes
        // on to ComboBoxKeyDown.
        if (e.GetKeyCode() != WXK_ESCAPE || e.HasAnyModifiers() || !combo->DroppedDown ||
            combo->Style == csDropDown)
            return e.Skip();
        combo->DroppedDown = false;
        GiveUpChoice();
    });
    if (drawn) combo->OnDraw.AddEvent_RunTime(UEventFuncts(&TPropertyEditorZKV::ComboDrawItem, this));
    EndWhenLeft(*combo);
    combo->Items->BeginUpdate();
    for (const TValCampo& v : values_)  // the open list finds them by their first letters
        combo->Items->Add(magnitude_ == MAG_Icon ? CacheBMP->ShownName(v.texto, IconOf(v)) : v.texto);
    combo->Items->EndUpdate();
    // Only after the entries are in, as the index refers to them; -1 leaves nothing chosen.
    combo->ItemIndex = last_;
    constexpr int kMargins = 50, kWidestList = 600;  // with the scroll bar
    int widest = 0;
    for (const wxString& text : combo->GetStrings()) widest = std::max(widest, combo->GetTextExtent(text).x);
    if (magnitude_ == MAG_LineStyle) widest *= 2;  // names have the right half
    // A widest text of 200 gives a list at least 250 wide, or 450 for line styles, and 700 is held
    // at 600.
    combo->SetPopupMinWidth(std::min(widest + kMargins, kWidestList));
    // The right edges line up, so a list wider than the box reaches out to the left.
    combo->SetPopupAnchor(wxRIGHT);
}

void TPropertyEditorZKV::Combo_Activate() {
    combo_->TControl::Visible = true;
    combo_->wxOwnerDrawnComboBox::SetFocus();
    // Opened only after the present event has been dealt with. By then the edit may be over, hence
    // the test in ShowComboPupup.
    PostExecuteF(UEventFuncts(&TPropertyEditorZKV::ShowComboPupup, this));
}

void TPropertyEditorZKV::ShowComboPupup(void*) {
    if (combo_ && combo_->IsShown()) combo_->DroppedDown = true;
}

// Paints entry i of values_, which has the same index in the box: a sample for lines and fills, a
// filled strip for colours, otherwise text with the icon, if any, before it.
void TPropertyEditorZKV::ComboDrawItem(TControl*, int i, const TRectIG& r, TOwnerDrawState state) {
    // The box can ask for an index that isn't in the list, such as -1 when nothing is chosen.
    if (!values_.Existe(i) || !combo_ || !element_) return;
    const TValCampo& entry = values_[i];
    using Skin = TSkinVarnoGPS;
    constexpr int kSelected = 1;
    TColorIG background =
        SkinVarnoGPS[state & kSelected ? Skin::MenuSelectedBackground : Skin::BackgroundWin];
    TColorIG ink = SkinVarnoGPS[state & kSelected ? Skin::MenuSelectedText : Skin::TextWin];
    IDCdir dc;
    dc.SetCanvas(combo_->Canvas);
    Fill(dc, r, background);
    dc.SetFont(listFont_);
    dc.SetTextColor(ink);
    dc.SetBkColor(background);
    const auto write = [&](const DString& t, TRectIG place) {
        dc.SetBkMode(NoBackground);
        dc.DrawTextA(t, place, Middle);
    };

    if (magnitude_ == MAG_LineStyle || magnitude_ == MAG_FillStyle) {
        // A copy with a whole number, so that the entry in the list isn't touched by the painting.
        TValCampo val(std::lround(entry.valor), entry.texto, entry.dib);
        if (r.Alto() > 7) element_->PintaPropiedad(dc, r, background, ink, field_, &val, true);
    } else if (magnitude_ == MAG_Color) {
        TRectIG inside = r;
        inside.Inflate(-1, -1);
        // Words such as "Not set" or "Other colour..." stand among the colours and are written as
        // plain text.
        if (!IsColour(entry.texto)) return write(entry.texto, inside);
        // Skips the "^"; the number ends at the "|", so "^255|Red" gives 255.
        TColorIG color = uint32_t(entry.texto.SubString(1).atoi64());
        color.DescodificaColorSistema();
        Fill(dc, inside, color);
        dc.SetTextColor(color.OppositeBW());
        if (const int bar = entry.texto.strchr('|'); bar >= 0) write(entry.texto.SubString(bar + 1), inside);
    } else {
        TRectIG text(r.left + 10, r.top + 2, r.right, r.bottom);
        const bool isIcon = magnitude_ == MAG_Icon;
        const TDibIG* dib = isIcon ? IconOf(entry) : nullptr;
        if (dib && dib->Height()) {
            // A DIB stored from the top down has a negative height, so only the amount counts
            // here.
            const int width = dib->Width(), height = std::abs(dib->Height());
            TRectIG target(TPointIG(r.left + 1, r.top + 1), TSizeIG{width, height});
            // Too high a picture is shrunk to the row and keeps its proportions: 64 by 48 in a row
            // 24 high becomes 32 wide.
            if (height > r.Alto()) target = {r.left, r.top, r.left + width * r.Alto() / height, r.bottom};
            dc.StretchDIBits_Transparent(target, {0, 0, width, height}, *dib);
            text.left = target.right + 5;
        }
        write(isIcon ? CacheBMP->ShownName(entry.texto, dib) : entry.texto, text);
    }
}

// A choice ends the edit, once the list has closed. Letters typed into the open list only look for an entry.
void TPropertyEditorZKV::ComboChange(TvclObject*) {
    if (combo_->DroppedDown) return;
    // Read while the box still holds the choice. Writing may do away with the box, so combo_ is
    // tested again, and the edit ends only after this event.
    LeeCombo();
    if (combo_) combo_->CallAfter([this] { ControlExit(); });
}

// Up and down only choose; what is chosen counts when the edit ends.
void TPropertyEditorZKV::ComboBoxKeyDown(TvclObject*, unsigned short& key, TShiftState keys) {
    const int i = combo_->ItemIndex;
    const bool typed = field_ == CAMPO_TrackStartingPlace;
    // Where one may type, a space belongs to the text. Setting key to 0 here and below marks it as
    // used, so that the box doesn't act on it as well.
    if ((key == KeyDown && (keys & TShiftState::Alt)) || (key == WXK_SPACE && !typed)) {
        key = 0;
        combo_->DroppedDown = true;
    } else if (key == KeyEnter) {
        key = 0;
        LeeCombo();
        ControlExit();
    } else if (key == WXK_ESCAPE) {
        key = 0;
        GiveUpChoice();
    } else if (key == KeyUp || key == KeyDown) {
        const int other = i + (key == KeyUp ? -1 : 1);
        // At either end the choice stays where it is; the key is used up all the same.
        if (values_.Existe(other)) combo_->ItemIndex = other;
        key = 0;
    } else if (key < 128 && isalnum(key) && !typed) {
        const char letter = Upper(key);
        // Starts behind the present entry, so that the same letter steps on, then once more from
        // entry 1. With "No icon", "Bar", "Bus", pressing B repeatedly goes from 1 to 2 and back
        // to 1. A letter found nowhere is left to the box.
        if (FindLetter(letter, i + 1) || FindLetter(letter, 1)) key = 0;
    }
}

// Ends the edit without calling LeeCombo, so a choice that was only moved to with the keys isn't
// written.
void TPropertyEditorZKV::GiveUpChoice() {
    combo_->Hide();
    parent_->Window()->SetFocus();
    Changed();
}

// Moves the choice in the box only; last_ stays, so LeeCombo still sees a change. A start beyond
// the end finds nothing.
bool TPropertyEditorZKV::FindLetter(char letter, int from) {
    for (int i = from; i < values_.Numero(); i++)
        if (Upper(IconName(values_[i].texto)[0]) == letter) {
            combo_->ItemIndex = i;
            return true;
        }
    return false;
}

// ---- Writing what was chosen

void TPropertyEditorZKV::LeeCombo() {
    if (combo_ && field_ == CAMPO_TrackStartingPlace) return Lee_Edit_Combo();
    const int i = combo_ ? int(combo_->ItemIndex) : -1;
    // Nothing chosen, or the same entry as before, writes nothing. As last_ follows each choice
    // written, a second call for it has no effect.
    if (!values_.Existe(i) || i == last_) return;
    if (magnitude_ == MAG_Color) {
        last_ = i;
        // Passed as a copy, which stays good even if values_ is refilled while the colour is being
        // written.
        return WriteColour(DString(values_[i].texto));
    }
    TValCampo val = values_[i];
    if (val.texto == textureEntry_) {
        TStringNomFitx name;
        if (!Get_Nombre_Archivo(TA_Imagenes, name, GNA_Abrir, textureEntry_)) {
            // The dialog was cancelled, so the box goes back to the entry that still holds.
            combo_->ItemIndex = last_;
            return;
        }
        val.texto = name;
        // From here on the value is the chosen file's name, with a number no entry has, instead of
        // the entry that opened the dialog.
        val.valor = kTextureData;
        combo_->Hide();
    }
    if (IsWaypointIcon(field_) && val.texto[0] == '-') return;  // the line between the icons
    last_ = i;
    val.unidad = Unidades.Unidad_Internacional(magnitude_);
    // Taken beforehand, so that the recent symbols get the entry as it was chosen, whatever the
    // next call does with val.
    const DString chosen = val.texto;
    Modifica_Campo_Global2(val, true);
    if (IsWaypointIcon(field_) && chosen.strlen() && !(chosen == PtrIdiomaDef->Balizas[26]))  // "No icon"
        Config->Files.Recent_Symbols.Nuevo_Archivo(chosen);
}

// Splits an entry into the text and number to be written. "^255|Red" becomes "255" and 255; a word
// goes through as text with the number 0, unless it is one of the two below.
void TPropertyEditorZKV::WriteColour(const DString& entry) {
    TValCampo val(0, entry, nullptr);
    if (IsColour(entry)) {
        const uint32_t color = uint32_t(entry.SubString(1).atoi64());
        val.texto = DString() << int(color);
        // All bits set, the text "-1", is written with the number 0.
        val.valor = int(color) == -1 ? 0 : color;
    } else if (entry == PtrIdiomaDef->DudazUZI[119]) {  // "Other colour..."
        if (combo_) combo_->Hide();
        // The dialog writes the colour itself, or nothing if it is cancelled, so the entry's own
        // text must not be written here.
        return Muestra_Dlg_Color();
    } else if (entry == PtrIdiomaDef->DudazUZI[163]) {  // "None"
        val.valor = -1;
    }
    Modifica_Campo_Global2(val, true);
}

void TPropertyEditorZKV::Muestra_Dlg_Color() {
    if (!element_) return;
    TValCampo val;
    // The dialog starts from the value the field has now.
    element_->Retorna_Val_Campo_Global1(field_, val, false, true);
    // Made at first use and kept for the next time.
    if (!colorDialog_) colorDialog_ = std::make_unique<TColorDialog>();
    TColoresIG::ExportaCustomColors_Dialog(colorDialog_->Data);
    colorDialog_->Color = uint32_t(val.texto.atoi64());
    if (!colorDialog_->Execute()) return;
    // The user's own colours went into the dialog before it opened; they are taken back only after
    // a confirmed choice, and then stored in the settings below.
    TColoresIG::ImportaCustomColors_Dialog(colorDialog_->Data);
    // As in WriteColour, the number with all bits set becomes 0.
    const uint32_t color = colorDialog_->Color.color == uint32_t(-1) ? 0 : colorDialog_->Color.color;
    val = TValCampo(color, DString() << color, nullptr);
    Modifica_Campo_Global2(val, true);
    DString own;
    TColoresIG::Guarda_Prederminados(own);
    Config->Colores.Basic__Colors = own;
}
