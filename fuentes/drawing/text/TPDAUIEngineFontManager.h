#pragma once
#include <map>
#include <string>

#include "base/TStringNomFitx.h"
#include "base/Vectors.h"
#include "drawing/text/TPDAUIEngineFont.h"
#include "geo/colours/TColorIG.h"
#include "geo/plane/TRectIG.h"

class IDC;
class TDibIG;
class TDibIGyMask;

// The fonts that are loaded, and every operation on text, which it hands to the font that the record names.
//
// Names are found in any letter case. Without such a font measuring gives 0 x 0 and drawing answers false.
// For the main thread only.
class TPDAUIEngineFontManager {
public:
    // One family of fonts, of whatever kind.
    class TFontRenderer {
    public:
        virtual ~TFontRenderer() = default;
        virtual int Adjust(const TPDAUIEngineFont& font) = 0;
        virtual TSizeIG Measure(const TPDAUIEngineFont& font, const DString& text, int max_width,
                                int format) = 0;
        virtual int MeasureRequiredFontSize(const TPDAUIEngineFont& font, const DString& text,
                                            const TRectIG& rect, int format, int max_lines) = 0;
        virtual bool Draw(IDC& dc, const TPDAUIEngineFont& font, const TColorIG& color,
                          const TColorIG* background, const DString& text, TRectIG& rect, int format,
                          int max_lines) = 0;
        virtual int MesureLinesHeight(const TPDAUIEngineFont& font, const DString& text, int lines,
                                      int max_width) = 0;
        virtual long long GetDebugMemoryUsed() const = 0;
        virtual TDibIGyMask* GetFontCharBitmap(wchar_t c, int size, TRectIG& rect, int& advance,
                                               int& offset) = 0;

        DString name, alias;                // it is found by both
        TStringNomFitx file;                // of the regular face
        VectorS<DString> file_names{3, 3};  // of all faces, without folder
        TPDAUIEngineFontManager* manager = nullptr;
    };

    using TGetImage = TDibIG* (*)(void* data, const char* name);

    TPDAUIEngineFontManager() = default;
    ~TPDAUIEngineFontManager();
    TPDAUIEngineFontManager(const TPDAUIEngineFontManager&) = delete;
    TPDAUIEngineFontManager& operator=(const TPDAUIEngineFontManager&) = delete;

    // ---- Fonts ----

    // The family of a .ttf or .otf file, which may also lie in `folder`, or where the user keeps his fonts.
    bool LoadFont(const TStringNomFitx& file, const TStringNomFitx& folder, const char* alias);
    // "NAME.ttf" out of the folders "Fonts" of the program and the system, or the system's family of exactly
    // that name. `last`: the last file that was tried.
    bool LoadFontNamed(const char* name, TStringNomFitx* last = nullptr);
    // From now on texts in `name`, which can't be had, take this font.
    void Substitute(const char* name, const char* font);
    int SearchFont(const char* name) const;  // -1: none
    bool IsFontLoaded(const char* name) const { return SearchFont(name) >= 0; }
    bool IsFileLoaded(const char* file_name) const;
    void UnloadFonts();
    void ChangeRenderers(const TStringNomFitx& folder);  // between .ttf files and .vfont ones

    void setDefaultFont();  // by the language
    bool changeToChinese();
    void changeToStandard();

    // A font that has this character, which `asking` lacks; it may load one. Null: there is none.
    TFontRenderer* FontWith(char32_t c, const TFontRenderer* asking);

    // ---- Text. `format`: bits of TextFormat; `max_width`, `max_lines` -1: no limit ----

    TSizeIG Measure(const TPDAUIEngineFont& font, const DString& text, int max_width = -1, int format = 0);
    // The largest size in which the text fits into the rectangle.
    int MeasureRequiredFontSize(const TPDAUIEngineFont& font, const DString& text, const TRectIG& rect,
                                int format, int max_lines = -1);
    int MesureLinesHeight(const TPDAUIEngineFont& font, const DString& text, int lines, int max_width);
    bool Draw(IDC& dc, const TPDAUIEngineFont& font, const TColorIG& color, const TColorIG* background,
              const DString& text, TRectIG& rect, int format, int max_lines = -1);
    int Adjust(const TPDAUIEngineFont& font);

    // A letter as a mask, 255 being no ink. `rect`: where it lies in it; `offset`: from the line's top down
    // to the letter.
    TDibIGyMask* GetFontCharBitmap(const char* name, wchar_t c, int size, TRectIG& rect, int& advance,
                                   int& offset);
    TDibIGyMask* GetFontCharBitmap(const TPDAUIEngineFont& font, wchar_t c, TRectIG& rect, int& advance,
                                   int& offset);
    long long GetDebugMemoryUsed() const;

    // Where the pictures in rich text come from.
    void SetCallbackGetImage(TGetImage get, void* data);
    TDibIG* GetImage(const char* name) const;

    VectorP<TFontRenderer> renderers{2, 2};

private:
    TFontRenderer* Renderer(const char* name);

    bool custom_renderer_ = false;
    TGetImage get_image_ = nullptr;
    void* image_data_ = nullptr;
    std::map<std::string, int> substitutes_;  // names in small letters: which renderer
    bool fallback_tried_ = false;
    // The last name that was looked for.
    mutable DString last_name_;
    mutable int last_found_ = -1;
};
