/*
 * Takes colours and font from the GTK theme and writes text with Pango for controls that the
 * program paints itself. ReadDesktopTheme sets the variant, fills CurrentTheme and builds a new
 * PangoText, which holds the user's font as it was at that moment. Its Measure and Draw share one
 * layout, set up again by LayOut for each text. Draw lets cairo write straight into the pixels of
 * the IDC's rasterizer.
 */
#include "vcl/toolkit/DesktopTheme.h"

#include <gtk/gtk.h>
#include <wx/settings.h>

#include <numbers>

#include "drawing/IDC.h"
#include "drawing/software/TRasterizerZKV.h"
#include "drawing/text/TPDAUIEngineFont.h"

namespace {

constexpr int kUsualLineHeight = 20;
constexpr char kPreferDark[] = "gtk-application-prefer-dark-theme";

template <class T>
using Owned = std::unique_ptr<T, decltype([](void* object) { g_object_unref(object); })>;

class PangoText : public DesktopText {
public:
    PangoText() : context_(gdk_pango_context_get()), layout_(pango_layout_new(context_.get())) {
        gchar* name = nullptr;
        g_object_get(gtk_settings_get_default(), "gtk-font-name", &name, nullptr);
        font_ = pango_font_description_from_string(name);
        g_free(name);
        size_ = pango_font_description_get_size(font_);
        pango_layout_set_wrap(layout_.get(), PANGO_WRAP_WORD_CHAR);
        pango_layout_set_auto_dir(layout_.get(), true);
    }
    ~PangoText() override { pango_font_description_free(font_); }

    TSizeIG Measure(const IDC& dc, const DString& text, int wrapWidth) override {
        // A wrapWidth of 0 or less means one measure without a limit: nothing is wrapped or
        // shortened.
        LayOut(dc, text, wrapWidth, wrapWidth > 0);
        return Size();
    }

    void Draw(IDC& dc, const DString& text, const TRectIG& area, int format) override {
        using namespace TextFormat;
        const TRasterizerZKV16s* raster = dc.rasterizer;
        const bool upwards = dc.font_orientation != 0;  // then the line begins at the foot of the area
        const TRectIG rect = upwards ? TRectIG(0, 0, area.Alto(), area.Ancho()) : area;
        if (!raster || rect.Ancho() <= 0) return;
        LayOut(dc, text, rect.Ancho(), format & kBreakLines);
        PangoRectangle used;
        pango_layout_get_pixel_extents(layout_.get(), nullptr, &used);
        const int spareX = rect.Ancho() - used.width, spareY = rect.Alto() - used.height;
        // used.x is taken off because Pango may itself place the text away from 0 within the
        // width. With 100 pixels from 10 on and a text of 60, the spare 40 put it at 30 when
        // centred and at 50 when right-aligned.
        const int left = rect.left - used.x + (format & kCenter ? spareX / 2 : format & kRight ? spareX : 0);
        // A single line higher than its area is centred, and may stick out on both sides. A line
        // of 20 in an area of 16 has a spareY of -4, so it begins 2 above, and the clip below is
        // widened to its full height.
        const bool squeezed = spareY < 0 && pango_layout_get_line_count(layout_.get()) == 1;
        const int top = rect.top + (format & kMiddleVertical || squeezed ? spareY / 2
                                    : format & kBottom                   ? spareY
                                                                         : 0);

        // The surface uses the raster's own memory, so there is nothing to copy back. cairo wants
        // the stride in bytes, the raster counts it in pixels.
        cairo_surface_t* surface = cairo_image_surface_create_for_data(
            reinterpret_cast<unsigned char*>(raster->pixels), CAIRO_FORMAT_RGB24, raster->width,
            raster->height, raster->stride * int(sizeof(uint32_t)));
        cairo_t* cr = cairo_create(surface);
        // The raster's clip is in pixels and has to come before the scaling; the second one is in
        // the units of the text. cairo intersects the two.
        Clip(cr, raster->clip);
        cairo_scale(cr, dc.density, dc.density);
        if (upwards) cairo_translate(cr, area.left, area.bottom), cairo_rotate(cr, -std::numbers::pi / 2);
        Clip(cr, squeezed ? TRectIG(rect.left, top, rect.right, top + used.height) : rect);
        // Fills no more than what the clips leave, which is the text's area.
        if (dc.opaque_text) SetColour(cr, dc.text_bk_color), cairo_paint(cr);
        SetColour(cr, dc.text_color);
        cairo_move_to(cr, left, top);
        pango_cairo_show_layout(cr, layout_.get());
        cairo_destroy(cr);
        cairo_surface_destroy(surface);
    }

private:
    static void Clip(cairo_t* cr, const TRectIG& r) {
        cairo_rectangle(cr, r.left, r.top, r.Ancho(), r.Alto());
        cairo_clip(cr);
    }
    static void SetColour(cairo_t* cr, const TColorIG& c) {
        cairo_set_source_rgb(cr, c.Red() / 255.0, c.Green() / 255.0, c.Blue() / 255.0);
    }

    TSizeIG Size() const {
        TSizeIG size;
        pango_layout_get_pixel_size(layout_.get(), &size.cx, &size.cy);
        return size;
    }

    void LayOut(const IDC& dc, DString text, int width, bool wrap) {
        constexpr int kUtf8 = 65001;
        PangoLayout* layout = layout_.get();
        // The user's font size stands for kPanelFontSize, and other sizes follow in proportion:
        // twice kPanelFontSize gives twice the user's size. The sign of font_size doesn't matter,
        // and 0 counts as 1.
        pango_font_description_set_size(font_, size_ * std::max(std::abs(dc.font_size), 1) / kPanelFontSize);
        pango_font_description_set_weight(font_, dc.font_bold ? PANGO_WEIGHT_BOLD : PANGO_WEIGHT_NORMAL);
        pango_layout_set_font_description(layout, font_);
        PangoAttrList* marks = pango_attr_list_new();
        pango_attr_list_insert(marks, pango_attr_insert_hyphens_new(false));  // file names have none
        if (dc.font_underline)
            pango_attr_list_insert(marks, pango_attr_underline_new(PANGO_UNDERLINE_SINGLE));
        pango_layout_set_attributes(layout, marks);
        // The layout holds its own reference to the list.
        pango_attr_list_unref(marks);
        // Pango counts in units of 1/PANGO_SCALE pixel; the limit keeps the product within an int.
        // -1 means no width, and then there is nothing to shorten either.
        pango_layout_set_width(layout, width > 0 ? std::min(width, INT_MAX / PANGO_SCALE) * PANGO_SCALE : -1);
        pango_layout_set_ellipsize(layout, wrap ? PANGO_ELLIPSIZE_NONE : PANGO_ELLIPSIZE_END);

        text.ChangeCodepage(kUtf8);
        // A line break would start a second line in spite of the missing wrap: "a\r\nb" becomes "a
        // b".
        if (!wrap && width > 0) text.Elimina_Caracter_Todos('\r'), text.Sustituye('\n', ' ');
        // Pango needs valid UTF-8. This replaces invalid bytes, so the rest of the text still
        // shows.
        gchar* valid = g_utf8_make_valid(text.c_str(), -1);
        pango_layout_set_text(layout, valid, -1);
        g_free(valid);
    }

    Owned<PangoContext> context_;
    Owned<PangoLayout> layout_;
    PangoFontDescription* font_;
    int size_;
};

// The same object for all who have been handed it, whatever the theme becomes.
std::optional<PangoText> toolkitText;

TColorIG SystemColour(wxSystemColour which) {
    TColorIG colour;
    colour.Set(wxSystemSettings::GetColour(which));
    return colour;
}

// Themes name their colours; the toolkit's own answers lag behind a change of variant.
TColorIG ThemeColour(GtkStyleContext* style, const char* name, wxSystemColour otherwise) {
    GdkRGBA c;
    // A theme need not define the name, and then the toolkit's own colour is taken.
    if (!gtk_style_context_lookup_color(style, name, &c)) return SystemColour(otherwise);
    return {int(std::lround(c.red * 255)), int(std::lround(c.green * 255)), int(std::lround(c.blue * 255))};
}

void PreferDarkVariant(bool dark) {
    static bool asked = false;
    // Acts when the wish changes. A first call with false leaves the settings alone, as nothing
    // was overridden yet.
    if (std::exchange(asked, dark) == dark) return;
    GtkSettings* const settings = gtk_settings_get_default();
    if (dark)
        g_object_set(settings, kPreferDark, true, nullptr);
    else
        gtk_settings_reset_property(settings, kPreferDark);
    g_object_notify(G_OBJECT(settings), "gtk-theme-name");  // or wxSystemSettings keeps the old colours
}

}  // namespace

void ReadDesktopTheme(bool dark) {
    PreferDarkVariant(dark);
    // This window isn't shown. It lends its style context for the lookups, and so has to outlive
    // them.
    GtkWidget* sample = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    GtkStyleContext* style = gtk_widget_get_style_context(sample);
    DesktopTheme& theme = CurrentTheme;
    theme.panel = ThemeColour(style, "theme_bg_color", wxSYS_COLOUR_BTNFACE);
    theme.window = ThemeColour(style, "theme_base_color", wxSYS_COLOUR_LISTBOX);
    theme.text = ThemeColour(style, "theme_text_color", wxSYS_COLOUR_LISTBOXTEXT);
    theme.selection = ThemeColour(style, "theme_selected_bg_color", wxSYS_COLOUR_HIGHLIGHT);
    theme.selectedText = ThemeColour(style, "theme_selected_fg_color", wxSYS_COLOUR_HIGHLIGHTTEXT);
    // IsDark compares the window and text colours, so both must have been read by now.
    theme.link = theme.IsDark() ? TColorIG(120, 174, 237) : TColorIG(27, 106, 203);
    gtk_widget_destroy(sample);

    IDC dc;
    dc.font_size = kPanelFontSize;
    theme.textScale =
        std::max(1.0, double(toolkitText.emplace().Measure(dc, "Ag", -1).cy) / kUsualLineHeight);
}

void LightenInk(uint8_t* pixel) {
    constexpr int kDark = 110, kLight = 245;
    const int brightest = *std::max_element(pixel, pixel + 3);
    if (brightest >= kDark) return;
    // The three bytes move by the same amount, which keeps their differences. For 100, 40, 0 that
    // is 245 - 100 - 50 = 95, giving 195, 135, 95. Black becomes 245, and darker ink ends up
    // lighter; no byte can pass 245.
    for (int c = 0; c < 3; c++) pixel[c] = uint8_t(pixel[c] + kLight - brightest - brightest / 2);
}

TFontIG PanelFont(bool bold, bool underline) {
    TFontIG font;
    font.Create(kPanelFace, kPanelFontSize, 1, bold, 1, underline);
    return font;
}

DesktopText* ToolkitText() { return toolkitText ? &*toolkitText : nullptr; }
