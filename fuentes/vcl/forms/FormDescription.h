#pragma once
#include "base/Vectors.h"
#include "vcl/Events.h"

class TControl;
class TFicheroZKV;
class TwxVCLform;
class wxRect;

// How a container places its controls: by their Left, Top, Align and Anchors, or by what they need
// (AutoLayout.h).
enum TLayoutKind { loPlaced = 0, loColumn, loRow, loFields, loButtons };

// One object of a form description: what its lines say about a control, with the defaults for what they
// don't. FormGrammar.h lists the keys. Positions and sizes are in description units (TRectwxDlg turns them to
// pixels). Each control keeps its own copy, and the layout reads it.
struct TDataDFM {
    int Level = 0;  // 0: the form itself
    int Order = 0;  // among its siblings, set by the layout
    DString ClassName, Name, Keyword;

    DString Caption, Text;
    bool Visible = true, Enabled = true;
    int Color = -1;                    // -1: the toolkit's
    int ButtonKind = 0, DateKind = 0;  // both from "Kind": 1 OK, 2 cancel, 6 close; 1 time
    int ModalResult = 333;             // 333: none
    int Left = 0, Top = 0, Width = 100, Height = 100;
    int ClientHeight = -1, ClientWidth = -1;

    struct {
        bool left = false, right = false, top = false, bottom = false;
    } Anchors;
    struct {
        int left = -1111, top = -1111, right = -1111, bottom = -1111;
    } AnchorDistance;  // in pixels, from the container's edges
    bool AnchorsComputed = false;

    bool WordWrap = false;
    int Align = 0;      // 0 none, 1 top, 2 bottom, 3 left, 4 right, 5 client, 6 custom
    int Alignment = 0;  // 1 right, 2 centred
    DString PopupMenu;
    int Interval = 1000, Max = 100;
    DString ViewStyle;
    DString GlyphData;  // hexadecimal
    int NumGlyphs = 1;
    int DragMode = 0;  // 1: the control starts drags by itself
    bool ReadOnly = false, MultiSelectStyle = false;
    int FontColor = -1;
    int FontStyle = 0;  // 1: bold, 4: underlined
    int Cursor = 0;
    DString PasswordChar;
    int ItemHeight = -1;
    struct {
        int left = 0, top = 0, right = 0, bottom = 0;
    } Padding;
    DString Columns;  // "<", then the collection's lines, each after CR LF
    int ColCount = 0, DefaultRowHeight = 0, FixedCols = 1, FixedRows = 1;
    int BevelOuter = 2;   // 0 none, 2 raised
    int BorderStyle = 2;  // of the form: 0 none, 3 dialog, 4 tool window

    int ComboStyle = 1;  // 0: its text can be edited
    DString Hint;
    DString CaptionSource;  // the caption as written, where it refers to translated texts
    int Layout = loPlaced;
    int Margin = -1;                      // in pixels, inside a container with a layout; -1: the usual one
    int LeastWidth = 0, LeastHeight = 0;  // Width and Height, where they were given
    bool Grow = false;                    // takes the room that is left
    bool Behind = false;                  // stays in the line of the control before it
    int LabelColumn = 0;                  // the layout's own: pixels that the labels around it take
    bool LayoutPending = false;           // ... and that a new layout is on its way
    VectorS<TwxvclEvent> Events{1, 5};

    // Takes a line of a description. The file gives the further lines of a collection or data block.
    void Parse_DFM_Line(const DString& line, TFicheroZKV& file);

    // Takes over where another description places the object, and its caption unless empty: so an embedded
    // frame stands where the form that holds it says.
    TDataDFM& operator<<(const TDataDFM& other);

    void AddEvent(eTipoEventos kind, const DString& handler);
    TwxvclEvent* BuscaEvento(eTipoEventos kind);  // the first one, or null
    const TwxvclEvent* BuscaEvento(eTipoEventos kind) const;
    void Elimina_Evento(eTipoEventos kind);
    void ImportaEventos(const TDataDFM& other);  // they replace those of the same kinds
    // Binds the events that name this handler, and tells how many.
    int DeclareEventVCL_2(TvclObject* form, const UEventFuncts& method, const DString& handler);

    void CalcAnchors(const wxRect& container, TControl& parent);
};

DString ReadDfmText(const DString& value);  // without the quotes around it
int Lee_Color_DFM(const DString& name);     // as in TColorIG; red for a name that isn't in the list
