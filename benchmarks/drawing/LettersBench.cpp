/*
 * Times the drawing and measuring of 5000 place names by the program's font renderer, by cairo and
 * by pango. MapLabels prepares the names, the glyph rows for cairo and the pango layouts, and then
 * restarts the renderer. In every round it runs five closures one after the other, clearing both
 * pictures before each. The renderer draws into its own bitmap, while cairo and pango share the
 * surface in TCairo. Dark pixels are counted in both pictures to show whether the amounts of ink
 * are comparable.
 */
#include <benchmark/benchmark.h>
#include <cairo-ft.h>
#include <pango/pangocairo.h>
#include <time.h>

#include <algorithm>
#include <functional>

#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/text/TFontRender.h"
#include "drawing/text/TextLayout.h"

// The names of a full map, frame after frame, beside cairo with glyphs that it is handed in place, and pango
// with layouts that are kept. All draw the same font in the same size onto the same picture. Each row runs
// the sides in turn and gives medians in milliseconds of processor time for a frame.

namespace {

constexpr int kWidth = 1920, kHeight = 1080, kWarmUp = 3, kRounds = 15;
constexpr TColorIG kInk(20, 40, 90);

// Processor time of this thread leaves out the time it spends waiting or displaced by other
// processes.
double Now() {
    timespec t;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &t);
    return double(t.tv_sec) * 1e3 + double(t.tv_nsec) * 1e-6;
}

struct TName {
    std::string text;
    int x, y;
};

// Villages named after others, as there are everywhere.
std::vector<TName> Names() {
    const char* const latin[] = {
        "Ávila",     "Brno",      "Córdoba",    "Dunkerque",      "Évora",   "Fürth",    "Gdańsk",   "Huelva",
        "Innsbruck", "Jyväskylä", "Köln",       "Liège",          "Málaga",  "Nîmes",    "Ostrava",  "Poznań",
        "Querétaro", "Reykjavík", "Sevilla",    "Tromsø",         "Utrecht", "València", "Würzburg", "Xàtiva",
        "Ypres",     "Zürich",    "Århus",      "Łódź",           "Bergamo", "Coimbra",  "Esbjerg",  "Girona",
        "Harrogate", "Ioannina",  "Klagenfurt", "Mönchengladbach"};
    const char* const latin_before[] = {"", "San ", "Bad ", "Nova ", "Upper ", "Saint-"};
    const char* const latin_behind[] = {"",         " de la Sierra", " am See", " Alta",
                                        "-sur-Mer", " East",         " Vecchia"};
    const char* const cyrillic[] = {"Архангельск", "Брянск",     "Воронеж", "Гатчина", "Дмитров", "Ельня",
                                    "Житомир",     "Звенигород", "Иваново", "Калуга",  "Львов",   "Минск",
                                    "Новгород",    "Орёл",       "Псков",   "Рязань",  "Суздаль", "Тверь"};
    const char* const cyrillic_before[] = {"", "Новый ", "Старая ", "Нижний ", "Верхняя "};
    const char* const cyrillic_behind[] = {"", "-на-Дону", " Южный", " Лесной"};
    const char* const hebrew[] = {"ירושלים", "חיפה", "אשדוד", "נתניה", "אילת", "טבריה", "עכו", "צפת"};

    // The lists combine to 8 + 18 * 5 * 4 + 36 * 6 * 7 = 1880 different entries, with the
    // right-to-left names first.
    std::vector<std::string> all;
    for (const char* name : hebrew) all.push_back(name);
    for (const char* name : cyrillic)
        for (const char* before : cyrillic_before)
            for (const char* behind : cyrillic_behind) all.push_back(std::string(before) + name + behind);
    for (const char* name : latin)
        for (const char* before : latin_before)
            for (const char* behind : latin_behind) all.push_back(std::string(before) + name + behind);
    std::vector<TName> names;
    unsigned noise = 7;
    // After the shift at most 24 bits are left, so the int cannot be negative and the remainder
    // lies in 0 to n - 1.
    const auto random = [&](int n) { return int((noise = noise * 1103515245 + 12345) >> 8) % n; };
    for (int i = 0; i < 5000; i++) {
        std::string text = all[size_t(i) % all.size()];
        // From the second time through the list a number is added, so that a repeated name is
        // still a new text: i = 4000 takes entry 240 with " 2" behind it.
        if (const size_t n = size_t(i) / all.size()) text += " " + std::to_string(n);
        names.push_back({text, random(kWidth - 200), random(kHeight - 30)});
    }
    return names;
}

struct TCairo {
    explicit TCairo(int pixels) {
        surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, kWidth, kHeight);
        cr = cairo_create(surface);
        FT_Init_FreeType(&library);
        FT_New_Face(library, BUILD_DATA "/Fonts/arial.ttf", 0, &ft);
        face = cairo_ft_font_face_create_for_ft_face(ft, 0);
        cairo_font_options_t* options = cairo_font_options_create();
        cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
        cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_FULL);
        cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_ON);
        cairo_set_font_face(cr, face);
        cairo_set_font_size(cr, pixels);
        cairo_set_font_options(cr, options);
        // The context is created and stored within the argument. Cairo and pango keep their own
        // copies of the options, so these can be destroyed right afterwards.
        pango_cairo_context_set_font_options(context = pango_cairo_create_context(cr), options);
        cairo_font_options_destroy(options);
    }
    ~TCairo() {
        g_object_unref(context);
        cairo_destroy(cr);
        cairo_surface_destroy(surface);
        cairo_font_face_destroy(face);
    }
    // Leaves white as the current source, so whoever draws afterwards has to set the ink first.
    void Clear() {
        cairo_set_source_rgb(cr, 1, 1, 1);
        cairo_paint(cr);
    }
    void Ink() { cairo_set_source_rgb(cr, 20 / 255., 40 / 255., 90 / 255.); }
    // Counts pixels whose green is below 128. The ink has green 90 and the ground 255, so a
    // softened edge counts from about 77% coverage. The flush completes pending drawing before the
    // memory is read directly.
    int Inked() {
        cairo_surface_flush(surface);
        const auto* p = reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(surface));
        return int(std::count_if(p, p + kWidth * kHeight, [](uint32_t c) { return (c & 0xff00) < 0x8000; }));
    }

    FT_Library library;
    FT_Face ft;
    cairo_surface_t* surface;
    cairo_t* cr;
    cairo_font_face_t* face;
    PangoContext* context;
};

// Takes its own copy because nth_element reorders it. There must be at least one value; with 15 it
// returns the one at index 7 in sorted order.
double Median(std::vector<double> t) {
    std::ranges::nth_element(t, t.begin() + long(t.size() / 2));
    return t[t.size() / 2];
}

void MapLabels(benchmark::State& state) {
    const int size = int(state.range(0));
    const bool halo = state.range(1);
    const std::vector<TName> names = Names();
    std::vector<DString> texts;
    for (const TName& n : names) texts.emplace_back(n.text.c_str(), -1, 65001);

    TStringNomFitx::SetFolders("/nowhere", BUILD_DATA, "/nowhere", "/nowhere", "/nowhere", "/nowhere");
    FontRender.Init();
    // A reference to the member itself, so that the closures below find the new manager after
    // FontRender is deleted and set up again. The renderer in arial is used only before that.
    const auto& manager = FontRender.manager;
    auto& arial = static_cast<TPDAUIEngineFontRendererTTF&>(manager->renderers[0]);
    TPDAUIEngineFont font("arial", size);
    font.bordered = halo;
    // Cairo and pango get this pixel size, not the nominal font size, so that the letters match.
    const int pixels = arial.GetOrCreateCachedSize(font).pixel_size;

    TDibIGrasterizable dib;
    dib.Crea(kWidth, kHeight);
    IDC dc;
    dc.BeginPaint(dib);
    const auto ours = [&] {
        for (size_t i = 0; i < names.size(); i++) {
            // The box needs the text's size, so each name is measured as well as drawn in every
            // frame.
            TRectIG box(TPointIG(names[i].x, names[i].y), manager->Measure(font, texts[i]));
            manager->Draw(dc, font, kInk, nullptr, texts[i], box, 0);
        }
    };
    const auto measure = [&] {
        int sum = 0;
        for (const DString& text : texts) sum += manager->Measure(font, text).cx;
        benchmark::DoNotOptimize(sum);
    };

    // The same letters in the same places.
    TCairo cairo(pixels);
    std::vector<std::vector<cairo_glyph_t>> glyphs;
    for (size_t i = 0; i < names.size(); i++) {
        auto& row = glyphs.emplace_back();
        // Places come from our own layout, so cairo has neither to shape nor to arrange the text.
        // Glyph numbers hold only for the face they were looked up in, which is the one cairo
        // draws with.
        const TTextLayout& layout = arial.PrepareText(font, texts[i], 0, -1, -1);
        for (const TTextLayout::TLetter& l : layout.letters)
            row.push_back({FT_Get_Char_Index(cairo.ft, l.character), double(names[i].x + l.x),
                           double(names[i].y + size + layout.styles[0].metrics->descender)});
    }
    const auto show_glyphs = [&] {
        for (auto& row : glyphs) {
            if (halo) {
                cairo_set_source_rgb(cairo.cr, 1, 1, 1);
                double dx = 0, dy = 0;
                // The halo is the row drawn in white one pixel up, right, down and left, with the
                // ink on top. dx and dy hold the shift already applied, so each step adds only the
                // difference: from (0, -1) to (1, 0) the glyphs move by (1, 1).
                for (const auto& [x, y] : {std::pair(0., -1.), {1., 0.}, {0., 1.}, {-1., 0.}}) {
                    for (cairo_glyph_t& g : row) g.x += x - dx, g.y += y - dy;
                    dx = x, dy = y;
                    cairo_show_glyphs(cairo.cr, row.data(), int(row.size()));
                }
                // Takes back the last shift; otherwise the row would wander a little further with
                // every frame.
                for (cairo_glyph_t& g : row) g.x -= dx, g.y -= dy;
            }
            cairo.Ink();
            cairo_show_glyphs(cairo.cr, row.data(), int(row.size()));
        }
    };

    std::vector<PangoLayout*> layouts;
    PangoFontDescription* description = pango_font_description_from_string("DejaVu Sans");
    // Pango counts in units of 1/1024 pixel, so 14 pixels become 14336.
    pango_font_description_set_absolute_size(description, pixels * PANGO_SCALE);
    for (const TName& n : names) {
        PangoLayout* layout = layouts.emplace_back(pango_layout_new(cairo.context));
        pango_layout_set_font_description(layout, description);
        pango_layout_set_text(layout, n.text.c_str(), -1);
    }
    pango_font_description_free(description);
    const auto pango = [&] {
        cairo.Ink();
        for (size_t i = 0; i < names.size(); i++) {
            cairo_move_to(cairo.cr, names[i].x, names[i].y);
            pango_cairo_show_layout(cairo.cr, layouts[i]);
        }
    };
    const auto pango_measure = [&] {
        int sum = 0;
        for (PangoLayout* layout : layouts) {
            int width, height;
            pango_layout_get_pixel_size(layout, &width, &height);
            sum += width;
        }
        benchmark::DoNotOptimize(sum);
    };

    // Preparing the glyph rows has already put this font to use, which would flatter the first
    // round.
    FontRender.Delete();  // cold again
    FontRender.Init();
    struct TSide {
        const char* name;
        std::function<void()> run;
        std::vector<double> times = {};
    } sides[] = {{"ours", ours},
                 {"cairo", show_glyphs},
                 {"pango", pango},
                 {"measure", measure},
                 {"pango_measure", pango_measure}};
    for (auto _ : state) {
        int inked[2] = {};
        // Rounds -3 to -1 warm up and are not recorded; 0 to 14 give the 15 times behind each
        // median.
        for (int round = -kWarmUp; round < kRounds; round++)
            for (TSide& side : sides) {
                dc.Clear(TColoresIG::White);
                cairo.Clear();
                const double start = Now();
                side.run();
                const double time = Now() - start;
                // Only the three sides that draw report a cold time. The two that measure run
                // after them, when the texts have already been handled once.
                if (round == -kWarmUp && &side - sides < 3)
                    state.counters[std::string("cold_") + side.name] = time;
                if (round >= 0) side.times.push_back(time);
                // Counting comes after the clock is read, so it costs the side nothing. Each round
                // overwrites the count, and the last one remains.
                if (&side == &sides[0]) {
                    const auto* p = reinterpret_cast<const uint32_t*>(dib.GetBits());
                    inked[0] = int(std::count_if(p, p + kWidth * kHeight,
                                                 [](uint32_t c) { return (c & 0xff00) < 0x8000; }));
                } else if (&side == &sides[1]) {
                    inked[1] = cairo.Inked();
                }
            }
        for (TSide& side : sides) state.counters[side.name] = Median(side.times);
        state.counters["ink_to_cairo"] = double(inked[0]) / inked[1];
    }
    for (PangoLayout* layout : layouts) g_object_unref(layout);
    dc.EndPaint();
    FontRender.Delete();
}

}  // namespace

// One iteration is enough, since the body runs its own 18 rounds; more would add to the same lists
// of times. The arguments make six runs, each size with and without a halo.
BENCHMARK(MapLabels)
    ->ArgsProduct({{11, 14, 21}, {0, 1}})
    ->ArgNames({"size", "halo"})
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
