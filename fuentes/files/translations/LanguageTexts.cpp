#include "files/translations/LanguageTexts.h"

#include <zlib.h>

#include <charconv>
#include <filesystem>
#include <string_view>

#include "base/TCodePageHelper.h"
#include "base/TRegistra.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/translations/Placeholders.h"

static constexpr int kMaxNumber = 100000;

int LanguageTexts::Numero(std::string_view t) {
    int n = -1;
    const auto r = std::from_chars(t.data(), t.data() + t.size(), n);
    return r.ec == std::errc() && r.ptr == t.data() + t.size() && n < kMaxNumber ? n : -1;
}

static std::string WithoutSlashes(std::string_view t) {
    std::string r;
    for (size_t i = 0; i < t.size(); ++i) {
        if (t[i] != '\\' || i + 1 == t.size())
            r += t[i];
        else if (t[++i] == 'n')
            r += '\n';
        else if (t[i] == 't')
            r += '\t';
        else
            r += t[i];
    }
    return r;
}

namespace {

// Reads the language file for one language.
class TextsReader {
public:
    explicit TextsReader(LanguageTexts& t) : t_(t) {}

    void Lee(std::string_view text) {
        while (!text.empty()) {
            const size_t end = std::min(text.find('\n'), text.size());
            std::string_view line = text.substr(0, end);
            text.remove_prefix(std::min(end + 1, text.size()));
            if (line.ends_with('\r')) line.remove_suffix(1);
            if (!line.empty() && line[0] != ';') Line(line);
        }
        Finish();
    }

private:
    void Line(std::string_view line) {
        if (line[0] == '[') {
            Finish();
            languages_ = line == "[Languages]";
            letter_ = line.size() > 2 && line[1] >= 'A' && line[1] <= 'Z' && line[2] == ' ' ? line[1] : 0;
            return;
        }
        const size_t equal = line.find('=');
        if (languages_ && equal != line.npos)
            return ReadLanguage(line.substr(0, equal), line.substr(equal + 1));
        if (equal == line.npos) {
            Finish();
            number_ = LanguageTexts::Numero(line);
        } else if (const int language = LanguageTexts::Numero(line.substr(0, equal)); language == 0) {
            model_ = line.substr(equal + 1);
            has_ = true;
        } else if (language == t_.idioma) {
            text_ = line.substr(equal + 1);
        }
    }

    void ReadLanguage(std::string_view key, std::string_view value) {
        const bool keyboard = key.starts_with("keyboard.");
        const int n = LanguageTexts::Numero(keyboard ? key.substr(9) : key);
        if (n < 0 || n > 99) return;
        if (n >= static_cast<int>(t_.languages.size())) t_.languages.resize(n + 1);
        LanguageTexts::Language& l = t_.languages[n];
        if (keyboard) {
            l.keyboard = TCodePageHelper::A_UTF16(value, 65001);
        } else {
            l.rightToLeft = value.ends_with("|rtl");
            l.nombre = value.substr(0, value.find('|'));
        }
    }

    // Stores the entry read until here.
    void Finish() {
        if (letter_ && number_ >= 0 && has_) {
            std::string model = WithoutSlashes(model_), text = WithoutSlashes(text_);
            if (!text.empty() && !SamePlaceholders(model.c_str(), text.c_str())) {
                RegistraComun(("Translation with other placeholders: " + std::string(1, letter_) +
                               std::to_string(number_))
                                  .c_str());
                text.clear();
            }
            std::vector<int>& v = t_.places[letter_ - 'A'];
            if (number_ >= static_cast<int>(v.size())) v.resize(number_ + 1, -1);
            v[number_] = static_cast<int>(t_.bloque.size());
            t_.bloque.append((text.empty() ? model : text).c_str()).append(1, '\0');
        }
        number_ = -1;
        has_ = false;
        model_ = text_ = {};
    }

    LanguageTexts& t_;
    bool languages_ = false, has_ = false;
    char letter_ = 0;
    int number_ = -1;
    std::string_view model_, text_;
};

}  // namespace

static bool ReadFile(const TStringNomFitx& name, std::string& bytes, DString& error) {
    TFicheroZKV f;
    if (!f.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, &error)) return false;
    bytes.resize(f.FileSize64());
    if (f.LeeTokenBin(bytes.data(), bytes.size())) return true;
    error << "Can't read file " << name.c_str();
    return false;
}

const char* LanguageTexts::Busca(char letter, int n) const {
    if (letter < 'A' || letter > 'Z' || n < 0) return nullptr;
    const std::vector<int>& v = places[letter - 'A'];
    return n < static_cast<int>(v.size()) && v[n] >= 0 ? bloque.data() + v[n] : nullptr;
}

bool LanguageTexts::Lee(int chosen, int codepage, DString& error) {
    TStringNomFitx name("idioma.def");
    name.Set_Path_Exe();
    std::error_code e;
    const auto date = std::filesystem::last_write_time(name.c_str(), e).time_since_epoch().count();
    const auto size = std::filesystem::file_size(name.c_str(), e);
    const auto key = [&] {
        return std::to_string(size) + ' ' + std::to_string(date) + ' ' + std::to_string(codepage) + ' ' +
               std::to_string(idioma);
    };
    idioma = chosen;
    if (!e && ReadCache(key())) return true;
    *this = {};
    idioma = chosen;

    std::string text;
    if (!ReadFile(name, text, error)) return false;
    if (text.starts_with("\xEF\xBB\xBF")) text.erase(0, 3), codepage = 65001;
    if (text.starts_with("\xFF\xFE")) text.erase(0, 2), codepage = 1200;
    if (codepage != 65001) text = TCodePageHelper::FromUtf16(TCodePageHelper::A_UTF16(text, codepage), 65001);
    TextsReader(*this).Lee(text);
    if (idioma != 0 && !Offer(idioma)) {
        *this = {};
        TextsReader(*this).Lee(text);
    }
    if (bloque.empty()) return error << "There are no texts in " << name.c_str(), false;
    if (!e) SaveCache(key());
    return true;
}

// The cache: "FST1", the checksum of all that follows, and the key that says what it was made of.
static constexpr int kMark = 'F' | 'S' << 8 | 'T' << 16 | '1' << 24;

static TStringNomFitx CacheName() {
    TStringNomFitx name("idioma.fst");
    name.Set_Path_AppData();
    return name;
}

static unsigned Sum(const void* data, size_t n) {
    return static_cast<unsigned>(crc32(0, static_cast<const Bytef*>(data), static_cast<uInt>(n)));
}

void LanguageTexts::SaveCache(const std::string& key) const {
    TFicheroZKVdatos m(TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary);
    m.LengthWidth = 4;
    m << key.c_str() << static_cast<int>(languages.size());
    for (const Language& l : languages)
        m << l.nombre.c_str() << TCodePageHelper::FromUtf16(l.keyboard, 65001).c_str() << l.rightToLeft;
    for (const std::vector<int>& v : places) {
        m << static_cast<int>(v.size());
        for (const int place : v) m << place;
    }
    m << static_cast<int>(bloque.size());
    m.PonTokenBin(bloque.data(), bloque.size());
    int n = 0;
    const FileBuffer data = m.Cierra_Retornando_Ptr(n);

    TFicheroZKV f;
    if (!data || !f.Abre(CacheName(), TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary)) return;
    f << kMark << Sum(data.get(), n);
    f.CierraEx(f.PonTokenBin(data.get(), n));
}

bool LanguageTexts::ReadCache(const std::string& key) {
    std::string bytes;
    DString nothing, text;
    if (!ReadFile(CacheName(), bytes, nothing) || bytes.size() < 8) return false;
    TFicheroZKVdatos m(TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, bytes.data(),
                       static_cast<int>(bytes.size()));
    m.LengthWidth = 4;
    int n = 0;
    unsigned sum = 0;
    m >> n >> sum;
    if (n != kMark || sum != Sum(bytes.data() + 8, bytes.size() - 8)) return false;
    m >> text;
    if (key != text.c_str()) return false;

    const auto count = [&] {
        m >> n;
        return n >= 0 && n < static_cast<int>(bytes.size());
    };
    if (!count()) return false;
    languages.resize(n);
    for (Language& l : languages) {
        m >> text;
        l.nombre = text.c_str();
        m >> text >> l.rightToLeft;
        l.keyboard = TCodePageHelper::A_UTF16(text.c_str(), 65001);
    }
    int last = 0;
    for (std::vector<int>& v : places) {
        if (!count()) return false;
        v.resize(n);
        for (int& place : v) m >> place, last = std::max(last, place);
    }
    if (!count() || last >= n) return false;
    bloque.resize(n);
    return m.LeeTokenBin(bloque.data(), n);
}
