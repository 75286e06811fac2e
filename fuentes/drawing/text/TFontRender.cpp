/*
 * Connects the drawing contexts to the font manager through static callbacks that get the renderer
 * back as an untyped pointer. Init makes the manager, makes sure of one font and only then
 * registers the callbacks; Delete takes them back before it frees the manager. SetFont keeps name,
 * bold and underline as shared state: measuring uses all three, while drawing brings its own name.
 * Both ways of choosing a font pass through Provide, which loads it at first use or puts another
 * in its place.
 */
#include "drawing/text/TFontRender.h"

#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/symbols/TCacheBMP.h"
#include "drawing/text/TPDAUIEngineFontRendererTTF.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/SafePaths.h"
#include "files/translations/TIdiomaDef.h"

TFontRender FontRender;

// What the drawing contexts call; `engine` is a TFontRender.
struct TFontCallbacks {
    static TFontRender& Engine(void* engine) { return *static_cast<TFontRender*>(engine); }

    static bool DrawFont_Prov1(void* engine, IDC& dc, const TColorIG& color, const TColorIG* background,
                               const DString& text, TRectIG& rect, int format, int size, int orientation, int,
                               const char* face, bool) {
        return Engine(engine).DrawFontText(dc, color, background, text, rect, format, size, orientation,
                                           face);
    }
    static TSizeIG DrawFont_Prov2_GetExtents(void* engine, const DString& text, int, int size, int, bool) {
        return Engine(engine).DrawFont_GetExtents(text, size);
    }
    static int DrawFont_Prov3_FontSetFont(void* engine, int, const char* face, int, bool bold, int,
                                          bool underline) {
        Engine(engine).SetFont(face, bold, underline);
        return 0;
    }
    static TDibIGyMask* DrawFont_Prov4_FontGetCharBitmap(void* engine, const char* face, wchar_t c, int size,
                                                         TRectIG& rect, int& advance, int& offset) {
        // This goes straight to the manager, which therefore has to live as long as the callback
        // is registered.
        return Engine(engine).manager->GetFontCharBitmap(face, c, size, rect, advance, offset);
    }
    static void fGetFontConfig(void*, int&, bool& right_to_left, int&) {
        // The two other settings are left as the caller set them.
        right_to_left = TIdiomaDef::IsRightToLeft();
    }
    static TDibIG* fGetImage(void* engine, const char* name) {
        TStringNomFitx file(name);
        const TStringNomFitx& folder = Engine(engine).image_folder;
        // Without an image folder, or when the name can't be joined inside it, the file gets that
        // folder as its path instead.
        if (!folder.strlen() || !JoinAddressInside(folder, name, file)) file.Set_Path(folder);
        return Engine(engine).load_image ? Engine(engine).load_image(file) : nullptr;
    }
};

TFontRender::~TFontRender() { Delete(); }

void TFontRender::Init() {
    using TCalls = TFontCallbacks;
    // SetFont fails without a manager, so this comes first. A second Init keeps the manager and
    // its fonts.
    if (!manager) manager = std::make_unique<TPDAUIEngineFontManager>();
    // Leaving here registers nothing, so the contexts never call an engine that has no font.
    if (!SetFont("arial", false, false)) return;
    manager->SetCallbackGetImage(TCalls::fGetImage, this);
    if (!load_image)
        load_image = [](const TStringNomFitx& file) -> TDibIG* {
            // The cache is looked up at each call, so it may be made after Init or be gone again.
            return CacheBMP ? CacheBMP->Carga_DIB_nomfitx(file, false, true) : nullptr;
        };
    IDC::SetFontFunctionCallbacks(TCalls::DrawFont_Prov1, TCalls::DrawFont_Prov2_GetExtents,
                                  TCalls::DrawFont_Prov3_FontSetFont,
                                  TCalls::DrawFont_Prov4_FontGetCharBitmap, this);
    TPDAUIEngineFontRendererTTF::GetFontConfig = TCalls::fGetFontConfig;
    TPDAUIEngineFontRendererTTF::GetFontConfigData = this;
}

void TFontRender::Delete() {
    // Only callbacks that still point to this object are taken back; those of another renderer
    // stay.
    if (data_fonts == this) IDC::SetFontFunctionCallbacks(nullptr, nullptr, nullptr, nullptr, nullptr);
    if (TPDAUIEngineFontRendererTTF::GetFontConfigData == this) {
        TPDAUIEngineFontRendererTTF::GetFontConfig = nullptr;
        TPDAUIEngineFontRendererTTF::GetFontConfigData = nullptr;
    }
    manager.reset();
    // After a new Init each name is searched, and warned of, afresh.
    missing_.clear();
}

bool TFontRender::SetFont(const char* name, bool bold, bool underline) {
    // Without a manager the former selection stays; further down it changes even if no font is
    // found.
    if (!manager) return false;
    bold_ = bold;
    underline_ = underline;
    font_name_ = name && *name ? name : "Arial";
    return Provide(font_name_);
}

bool TFontRender::Provide(const char* name) {
    // A name that was given a substitute counts as loaded, so the search below isn't repeated for
    // it.
    if (manager->IsFontLoaded(name) || SetFont_p(name)) return true;
    for (const char* other : {"arial", "AppleGothic"}) {
        if (!manager->IsFontLoaded(other) && !SetFont_p(other)) continue;
        manager->Substitute(name, other);
        return true;
    }
    return false;
}

bool TFontRender::SetFont_p(const char* name) {
    // "Verdana" and "VERDANA" share one entry, and so one search and one warning.
    DString folded(name);
    folded.A_Minusculas();
    if (missing_.contains(folded.c_str())) return false;
    TStringNomFitx last;
    if (manager->LoadFontNamed(name, &last)) return true;
    // Noted before the exception for "tahoma", so that its files aren't searched again at each
    // text either.
    missing_.insert(folded.c_str());
    if (folded == "tahoma") return false;  // the panels ask for it; few systems have it
    DString text("Font file not found.");
    text << last.c_str();
    Warning_VarnoGPS(35001, text, 1);
    return false;
}

TPDAUIEngineFont TFontRender::Font(const char* name, int size) const {
    TPDAUIEngineFont font(name, size > 0 ? size : 12);
    font.bold = bold_;
    font.underline = underline_;
    return font;
}

bool TFontRender::DrawFontText(IDC& dc, const TColorIG& color, const TColorIG* background,
                               const DString& text, TRectIG& rect, int format, int size, int orientation,
                               const char* name) {
    const bool named = name && *name;
    TPDAUIEngineFont font = Font(named ? name : "Arial", size);
    // Without a name only bold is dropped; the underline of the selected font still holds.
    if (!named) font.bold = false;
    font.orientation = int16_t(orientation);
    // A context may have chosen its font before the engine was there.
    return Provide(font.name) && manager->Draw(dc, font, color, background, text, rect, format);
}

TSizeIG TFontRender::DrawFont_GetExtents(const DString& text, int size) {
    // The name comes from the last SetFont, so the font has to be selected before a text is
    // measured.
    return manager->Measure(Font(font_name_, size), text);
}
