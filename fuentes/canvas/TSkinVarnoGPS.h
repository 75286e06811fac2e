#pragma once
#include <functional>
#include <map>
#include <optional>
#include <string>

#include "drawing/bitmaps/TDibIG.h"
#include "drawing/symbols/TDibIGstretch9.h"

class IDC;
class DString;

// The colours and small pictures of what the program paints by itself: panels, lists, menus.
//
// There is one set of colours for the day and one for the night, both from the desktop's theme. The user may
// set each colour in his settings file, under its name in the section SkinDay or SkinNight. Main thread only.

// A picture that stretches to any box.
struct TDibStretched9s : TDibIGstretch9 {
    TDibIG imagen;  // empty when its file is missing
};

class TSkinVarnoGPS {
public:
    enum EColor {
        Background,
        BackgroundWin,
        BackgroundOver,  // under the mouse
        TextWin,
        ToolBar_bk1,
        ToolBar_bk2,
        Favorites_bk1,
        Favorites_bk2,
        MovingMap_bk1,
        MovingMap_bk2,
        ViewBar_bk1,
        ViewBar_bk2,
        EditBar_bk1,
        EditBar_bk2,
        MenuBackground,
        MenuBackgroundMain,
        MenuText,
        MenuSelectedBackground,
        MenuSelectedBorder,
        MenuSelectedText,
        MenuSeparator,
        TextLink,
        TextFaint,  // disabled, or of less weight
        NumColours
    };

    void Init(bool force);  // chooses the colours anew when day has become night, or when forced
    const char* GetSkinSection() const { return night_ > 0 ? "SkinNight" : "SkinDay"; }
    const TColorIG& operator[](EColor c) const { return colours_[c]; }
    bool IsDark() const { return dark_; }  // at night, and in a dark theme
    int ToolBarsGradientDir = 1;           // in which a bar's first colour turns into its second
    int Menus_Owner_Draw = 1;              // the program paints its menus

    // The pictures of the legend of colours by value; false: one is missing.
    bool InitVColor();  // reads them once
    TDibStretched9s vcolor_title_background, vcolor_background;
    TDibIG vcolor_shadow_bar, vcolor_indicator;

    // Any picture of the folder symbols/skins. A missing one is warned of.
    static bool CargaImagenSkin(TDibIG& picture, const char* name);
    static TDibIG* CargaImagenSkin(const char* name);  // the cache keeps it; null: missing

    // A command's icon: cell `index` of the commands' strip, unless `name` is ".elems3" or ".campo12" (a cell
    // of the elements' or the fields' strip), a picture file, or "0" (none).
    bool GetCommandImage(int index, const DString& name, TDibIG& icon);
    TDibIG* GetMenuCheckedImage();
    void Pinta_Menu_Checked(IDC& dc, const TRectIG& rect, bool checked);
    void Delete();  // forgets these strips; they are read again when needed

    // The pictures of property tables and trees; empty when a file is missing.
    void InitPropiedades();  // reads them once
    const TDibStretched9s& Section() const { return section_; }
    TDibStretched9s but_normal, but_pressed;
    TDibIG closedArrow, openArrow;  // of groups
    TDibIG checks;                  // cell 1 ticked, 2 not
    TDibIG navArrows, edit;
    TDibIG updown_arrow, bot_fields_select, buttons_more;
    TDibIG elements;  // icons of elements, by TElementoGPS::GetIcon
    TDibIG fields;    // by IDicon_Campo

    // The square cell of a strip.
    static TRectIG Cell(const TDibIG& strip, int n);
    static bool Rect_props_arrows_nav(TRectIG& out, bool next, bool pressed, bool above, bool disabled);
    static bool Rect_props_edit(TRectIG& out, bool pressed, bool above);
    TRectIG lists_arrows_GetRect_down();       // of updown_arrow
    TRectIG buttons_more_GetRect(bool first);  // a half of buttons_more
    // At the right end of the rectangle, which becomes the button's. flags: 4 under the mouse, 0x10 pressed.
    void Pinta_BotonCerrarX(IDC& dc, TRectIG& rect, int flags);
    void PaintFocus(IDC& dc, const TRectIG& row,
                    EColor colour) const;  // a frame around the row that gets the keys

private:
    void LeeColor_GpsIni(const char* key, TColorIG& color) const;
    void LeeInt_GpsIni(const char* key, int& value) const;
    TDibIG& Strip(const char* file, bool keyed);

    TColorIG colours_[NumColours];
    int night_ = -1;  // the setting that the colours were chosen for
    bool read_ = false;
    bool dark_ = false;
    TDibStretched9s section_;
    std::optional<bool> legendRead_;
    std::map<std::string, TDibIG> strips_;  // by file name
};

extern TSkinVarnoGPS SkinVarnoGPS;

// Of all pixels, in both of its sizes: blue, green, red, alpha.
void ChangePixels(TDibIG& picture, const std::function<void(uint8_t* pixel)>& change);
