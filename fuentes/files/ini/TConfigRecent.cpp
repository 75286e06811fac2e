#include "files/ini/TConfigRecent.h"

#include <algorithm>

static constexpr int kNumRecent = 10;

// A name as it stands between the commas, and back.
static std::string WithQuotes(const char* name) {
    if (!strpbrk(name, ",\"")) return name;
    std::string t = "\"";
    for (const char* c = name; *c; ++c) t.append(*c == '"' ? 2 : 1, *c);
    return t + '"';
}

static void WithoutQuotes(DString& name) {
    if (name[0] != '"' || !name.Saca_Comillas()) return;
    name.Sustituye("\"\"", "\"");
}

TConfigRecent::TConfigRecent(bool linked, const char* key, TConfiguracion& store, const char* fallback,
                             char letter)
    : Letter(letter), text_(linked, "Files", key, store, fallback) {}

void TConfigRecent::ReadRecents() {
    const std::lock_guard close(lock_);
    DString text = text_.d_str();
    if (!names_.empty() && text == read_) return;
    VectorS<DString> words;
    text.Separa_En_Palabras(",", words);
    names_.assign(kNumRecent, DString());
    for (int i = 0; i < std::min(words.Numero(), kNumRecent); ++i) {
        WithoutQuotes(words[i]);
        names_[i] = words[i];
    }
    read_ = std::move(text);
}

const char* TConfigRecent::operator[](int i) {
    const std::lock_guard close(lock_);
    ReadRecents();
    if (i < 0 || i >= kNumRecent) Error_Vectores_DG_i(0, 7);
    return names_[i].c_str();
}

void TConfigRecent::Nuevo_Archivo(const DString& name) {
    DString fresh(name);
    fresh.ChangeCodepage(0);
    if (fresh.strlen() == 0) return;
    Change([&] {
        auto i = std::find_if(names_.begin(), names_.end(),
                              [&](const DString& n) { return n.Strcmpi(fresh) == 0; });
        if (i == names_.end()) *--i = fresh;
        std::rotate(names_.begin(), i, i + 1);
    });
}

void TConfigRecent::Saca_Archivo(const TStringNomFitx& name) {
    Change([&] { std::erase_if(names_, [&](const DString& n) { return n.Strcmpi(name) == 0; }); });
}

void TConfigRecent::Clear() {
    Change([&] { names_.clear(); });
}

void TConfigRecent::Change(const std::function<void()>& change) {
    {
        const std::lock_guard close(lock_);
        ReadRecents();
        change();
        names_.resize(kNumRecent);
        std::string text;
        for (const DString& n : names_) text.append(WithQuotes(n)).append(",");
        text.pop_back();
        read_ = text.c_str();
        text_ = read_;
    }
    if (FuncMenu) FuncMenu();
}
