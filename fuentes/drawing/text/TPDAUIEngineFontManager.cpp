/*
 * Owns the loaded fonts and leads each text operation to one of them by name. SearchFont does the
 * finding: first among names and aliases, then among substitutes, with the last answer remembered.
 * Whatever adds a font or a substitute has to clear that memory, or a name once missed would stay
 * missing. Substitutes are kept as positions in `renderers`, so fonts are added at the end and are
 * removed only all together, along with the substitutes. The first font to be loaded also settles
 * the default name.
 */
#include "drawing/text/TPDAUIEngineFontManager.h"

#include "base/System.h"
#include "drawing/text/TPDAUIEngineFontRendererTTF.h"
#include "drawing/text/TextEngineSettings.h"

namespace {

constexpr int kChinese = 11;

std::string Folded(const char* name) {
    DString t(name);
    t.A_Minusculas();
    return t.c_str();
}

}  // namespace

TPDAUIEngineFontManager::~TPDAUIEngineFontManager() { UnloadFonts(); }

// ---- Fonts ----

bool TPDAUIEngineFontManager::LoadFont(const TStringNomFitx& file, const TStringNomFitx& folder,
                                       const char* alias) {
    // strstr gives a position, negative when there is none; the ending is looked for anywhere in
    // the file name.
    if (file.strstr(".ttf") < 0 && file.strstr(".TTF") < 0 && file.strstr(".otf") < 0) return false;
    auto font = std::make_unique<TPDAUIEngineFontRendererTTF>(file, folder, TextEngineSettings.FontsFolder());
    // Until release() below the pointer owns the font, so a failed load frees it here.
    if (!font->loaded) return false;

    // The left names are in small letters because they are compared with the folded one. A font
    // named "couriernew" is from then on found as "Courier New".
    static constexpr std::pair<const char*, const char*> kNames[] = {
        {"couriernew", "Courier New"},
        {"liberationmono-regular", "Liberation Mono"},
        {"liberationsans-regular", "Liberation Sans"},
        {"freesans", "FreeSans"},
        {"freemono", "Free Mono"},
        {"freeserif", "Free Serif"},
        {"droidsans", "Droid Sans"},
        {"arialuni", "arialuni"},
        {"gbsn00lp", "AR PLSungtil GB"}};
    const std::string name = Folded(font->name);
    for (const auto& [of_file, of_font] : kNames)
        if (name == of_file) font->name = of_font;
    font->manager = this;
    // The alias keeps the font reachable under the name it was asked for, even if its own name
    // differs.
    font->alias = alias;
    renderers.Anyade(font.release());
    last_name_ = "";
    // The font has to be in the list by now, as the default is taken from there. Choosing it may
    // load a Chinese font through this same method, but then the count is 2 and it isn't chosen
    // again.
    if (renderers.Numero() == 1) setDefaultFont();
    return true;
}

bool TPDAUIEngineFontManager::LoadFontNamed(const char* name, TStringNomFitx* last) {
    const TStringNomFitx temporary = TextEngineSettings.TemporaryFolder();
    VectorS<TStringNomFitx> folders;
    Mac_GetAllPathsLibrary(folders);
    TStringNomFitx file;
    DString file_name(name);
    file_name << ".ttf";
    // "a/b" becomes "a_b.ttf".
    file_name.Sustituye('/', '_');  // it stays in its folder
    for (const TStringNomFitx& folder : folders) {
        file = folder;
        file << "Fonts" << file_name;
        // Set before each try, so after a failure it names the file in the last of these folders,
        // for the warning.
        if (last) *last = file;
        if (LoadFont(file, temporary, name)) return true;
    }
    // The system's own fonts come last; an empty answer means that it has none of that name.
    file = FontFile(name);
    return file.strlen() && LoadFont(file, temporary, name);
}

void TPDAUIEngineFontManager::Substitute(const char* name, const char* font) {
    const int i = SearchFont(font);
    // If the replacement isn't loaded itself, nothing is noted.
    if (i >= 0) substitutes_[Folded(name)] = i;
    last_name_ = "";
}

int TPDAUIEngineFontManager::SearchFont(const char* name) const {
    if (!name) name = "";
    // An empty `last_name_` means that nothing is remembered, so an empty name is always searched
    // for.
    if (*name && last_name_ == name) return last_found_;
    int found = -1;
    for (int i = 0; i < renderers.Numero() && found < 0; i++)
        if (Dstrcmpi(renderers[i].name, name) == 0 || Dstrcmpi(renderers[i].alias, name) == 0) found = i;
    // Coming second, a substitute gives way as soon as a font of that very name is loaded.
    if (found < 0)
        if (const auto i = substitutes_.find(Folded(name)); i != substitutes_.end()) found = i->second;
    last_name_ = name;
    last_found_ = found;
    return found;
}

bool TPDAUIEngineFontManager::IsFileLoaded(const char* file_name) const {
    for (const TFontRenderer& font : renderers)
        for (const DString& name : font.file_names)
            if (Dstrcmpi(name, file_name) == 0) return true;
    return false;
}

void TPDAUIEngineFontManager::UnloadFonts() {
    renderers.Vacia();
    // The positions in here would point to no font, or to a wrong one, once others are loaded.
    substitutes_.clear();
    last_name_ = "";
    // Lets FontWith try once more to load its fallback font.
    fallback_tried_ = false;
    TPDAUIEngineFont::nameDefault = "";
}

void TPDAUIEngineFontManager::ChangeRenderers(const TStringNomFitx& folder) {
    std::vector<TStringNomFitx> files;
    // The files are copied first because unloading destroys the fonts that hold them.
    for (const TFontRenderer& font : renderers) files.push_back(font.file);
    UnloadFonts();
    // Read once before the loop, which changes the member, so that each file is treated alike.
    const bool custom = custom_renderer_;
    for (TStringNomFitx& file : files) {
        if (custom) {
            file.Sustituye(".ttf", ".vfont");
            custom_renderer_ = false;
        } else if (file.strstr(".ttf") >= 0) {
            custom_renderer_ = true;
        } else {
            file.Sustituye(".vfont", ".ttf");
        }
        LoadFont(file, folder, "");
    }
}

void TPDAUIEngineFontManager::setDefaultFont() {
    // Chinese falls back to the standard font when its own can't be loaded.
    if (TextEngineSettings.Idioma() != kChinese || !changeToChinese()) changeToStandard();
}

bool TPDAUIEngineFontManager::changeToChinese() {
    // Tried from left to right, stopping at the first success: already loaded, the temporary
    // folder, then the search by name.
    if (!IsFontLoaded("simhei") && !LoadFont("simhei.ttf", TextEngineSettings.TemporaryFolder(), "") &&
        !LoadFontNamed("simhei"))
        return false;
    TPDAUIEngineFont::nameDefault = "simhei";
    return true;
}

void TPDAUIEngineFontManager::changeToStandard() {
    // Without any font the default name stays as it was.
    if (renderers.Numero()) TPDAUIEngineFont::nameDefault = renderers[0].name;
}

TPDAUIEngineFontManager::TFontRenderer* TPDAUIEngineFontManager::FontWith(char32_t c,
                                                                          const TFontRenderer* asking) {
    // The first round asks the fonts at hand. If none has the character, "simhei" is loaded and
    // the second round asks again.
    for (int tries = 0; tries < 2; tries++) {
        for (TFontRenderer& font : renderers) {
            // Only this kind of font can tell which characters it has; others are passed over.
            const auto* ttf = dynamic_cast<TPDAUIEngineFontRendererTTF*>(&font);
            if (ttf && ttf != asking && ttf->HasCharacter(c)) return &font;
        }
        // The exchange marks the attempt before it is made, so a missing fallback font is searched
        // for once, not for each unknown character.
        if (std::exchange(fallback_tried_, true) || IsFontLoaded("simhei") || !LoadFontNamed("simhei")) break;
    }
    return nullptr;
}

// ---- Text ----

TPDAUIEngineFontManager::TFontRenderer* TPDAUIEngineFontManager::Renderer(const char* name) {
    const int i = SearchFont(name);
    // The pointer belongs to `renderers` and is valid until the fonts are unloaded.
    return i >= 0 ? &renderers[i] : nullptr;
}

TSizeIG TPDAUIEngineFontManager::Measure(const TPDAUIEngineFont& font, const DString& text, int max_width,
                                         int format) {
    TFontRenderer* r = Renderer(font.name);
    return r ? r->Measure(font, text, max_width, format) : TSizeIG();
}

int TPDAUIEngineFontManager::MeasureRequiredFontSize(const TPDAUIEngineFont& font, const DString& text,
                                                     const TRectIG& rect, int format, int max_lines) {
    TFontRenderer* r = Renderer(font.name);
    // Without a font the size asked for comes back unchanged.
    return r ? r->MeasureRequiredFontSize(font, text, rect, format, max_lines) : font.size;
}

int TPDAUIEngineFontManager::MesureLinesHeight(const TPDAUIEngineFont& font, const DString& text, int lines,
                                               int max_width) {
    TFontRenderer* r = Renderer(font.name);
    return r && !custom_renderer_ ? r->MesureLinesHeight(font, text, lines, max_width) : 0;
}

bool TPDAUIEngineFontManager::Draw(IDC& dc, const TPDAUIEngineFont& font, const TColorIG& color,
                                   const TColorIG* background, const DString& text, TRectIG& rect, int format,
                                   int max_lines) {
    TFontRenderer* r = Renderer(font.name);
    return r && r->Draw(dc, font, color, background, text, rect, format, max_lines);
}

int TPDAUIEngineFontManager::Adjust(const TPDAUIEngineFont& font) {
    TFontRenderer* r = Renderer(font.name);
    return r ? r->Adjust(font) : -1;
}

TDibIGyMask* TPDAUIEngineFontManager::GetFontCharBitmap(const char* name, wchar_t c, int size, TRectIG& rect,
                                                        int& advance, int& offset) {
    TFontRenderer* r = Renderer(name);
    // Unlike the other operations, this one takes the first loaded font for an unknown name; the
    // overload with a font record gives null.
    if (!r && renderers.Numero()) r = &renderers[0];
    return r ? r->GetFontCharBitmap(c, size, rect, advance, offset) : nullptr;
}

TDibIGyMask* TPDAUIEngineFontManager::GetFontCharBitmap(const TPDAUIEngineFont& font, wchar_t c,
                                                        TRectIG& rect, int& advance, int& offset) {
    TFontRenderer* r = Renderer(font.name);
    return r ? r->GetFontCharBitmap(c, font.size, rect, advance, offset) : nullptr;
}

long long TPDAUIEngineFontManager::GetDebugMemoryUsed() const {
    long long bytes = sizeof *this;
    for (const TFontRenderer& font : renderers) bytes += font.GetDebugMemoryUsed();
    return bytes;
}

void TPDAUIEngineFontManager::SetCallbackGetImage(TGetImage get, void* data) {
    get_image_ = get;
    image_data_ = data;
}

TDibIG* TPDAUIEngineFontManager::GetImage(const char* name) const {
    // Both the function and its data have to be set; null data alone turns pictures off.
    return get_image_ && image_data_ ? get_image_(image_data_, name) : nullptr;
}
