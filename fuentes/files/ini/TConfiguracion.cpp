#include "files/ini/TConfiguracion.h"

#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "files/ini/IniText.h"
#include "files/ini/TvarConfig.h"

using namespace std::chrono_literals;

static constexpr auto kWriteInterval = 8s;
static constexpr int kFileWarning = 34001;
static constexpr long long kMaxFile = 64 << 20;  // no settings are that large

// False only when there is a file that can't be read.
static bool ReadFile(const TStringNomFitx& name, std::string& text, DString& error) {
    if (!TFitxUtils::Verifica_Existencia_Archivo(name)) return true;
    TFicheroZKV f;
    if (!f.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, &error)) return false;
    if (f.FileSize64() <= kMaxFile) {
        text.resize(f.FileSize64());
        if (f.LeeTokenBin(text.data(), text.size())) return true;
        text.clear();
    }
    error << "Can't read file " << name.c_str();
    return false;
}

class TConfiguracion::Dentro {
public:
    explicit Dentro(TConfiguracion& c) : c_(c) { c_.Entra(); }
    Dentro(const Dentro&) = delete;
    Dentro& operator=(const Dentro&) = delete;
    ~Dentro() { c_.Sale(); }

private:
    TConfiguracion& c_;
};

TConfiguracion::TConfiguracion(const char* file, bool withoutFile) : file_(file), withoutFile_(withoutFile) {}

template <class F>
void TConfiguracion::ForEach(F f) const {
    for (const auto& [name, first] : elements_)
        for (TvarConfig* v = first; v; v = v->twin_) f(*v);
}

TConfiguracion::~TConfiguracion() {
    Guarda();
    ForEach([](TvarConfig& v) { v.Store = nullptr; });
}

static void TellAbout(const DString& error) {
    if (error.strlen()) Warning_VarnoGPS(kFileWarning, error, 1);
}

void TConfiguracion::Init() {
    DString error;
    {
        const Dentro inside(*this);
        if (!text_ && !withoutFile_) {
            error = Abre("");
            ChangedSettings();
        }
    }
    TellAbout(error);
}

DString TConfiguracion::Abre(const char* seed) {
    TStringNomFitx name(file_.c_str());
    std::string text;
    DString error;
    if (!name.Path_Absoluto()) {
        TStringNomFitx fallback(name);
        fallback.Cambia_Ext("default");
        if (!default_ && fallback.Set_Path_Exe()) ReadFile(fallback, text, error);
        name.Set_Path_AppData();
        TFitxUtils::Crea_Carpeta(name, true);
    }
    if (!default_) default_ = std::make_unique<IniText>(text);

    // What an interrupted save has left is complete.
    TStringNomFitx rest(name);
    rest.Texto() << "2";
    if (TFitxUtils::Verifica_Existencia_Archivo(rest)) TFitxUtils::Move_File(rest, name);

    text.clear();
    const bool legible = ReadFile(*seed ? TStringNomFitx(seed) : name, text, error) || *seed;
    path_ = legible ? name.c_str() : "";
    text_ = std::make_unique<IniText>(text, IniText::LAST_Counts);
    changed_ = text_->changes.whole = *seed;
    written_ = std::chrono::steady_clock::now();
    return error;
}

void TConfiguracion::ReInitElems() {
    const Dentro inside(*this);
    ReadAgain();
    ChangedSettings();
}

void TConfiguracion::ReadAgain() {
    ForEach([](TvarConfig& v) { v.ReInit(); });
}

void TConfiguracion::Listen(const TvarConfig& v, std::function<void()> f) {
    const Dentro inside(*this);
    listeners_[&v].push_back(std::move(f));
}

void TConfiguracion::Changed(const TvarConfig& v) {
    const auto i = listeners_.find(&v);
    if (i == listeners_.end()) return;
    for (const auto& f : i->second) f();
}

void TConfiguracion::ChangedSettings() {
    for (const auto& [v, functions] : listeners_)
        for (const auto& f : functions) f();
}

DString TConfiguracion::File() {
    const Dentro inside(*this);
    return path_.c_str();
}

void TConfiguracion::Flush() { Guarda(); }

void TConfiguracion::SetByDefault(DString& seed) {
    DString error;
    {
        const std::lock_guard keep(saving_);
        const Dentro inside(*this);
        text_.reset();  // so nothing goes into the old text
        changed_ = false;
        ForEach([](TvarConfig& v) { v.ResetValor(); });
        ReadAgain();
        if (!withoutFile_) {
            if (!path_.empty()) TFitxUtils::Delete_File(path_.c_str());
            error = Abre(seed);
        }
        ChangedSettings();
    }
    TellAbout(error);
}

bool TConfiguracion::GetValorStr(const char* sec, const char* key, DString& text) {
    const Dentro inside(*this);
    if (TvarConfig* v = Busca(sec, key)) return v->GetValorStr(text), true;
    std::string gap;
    text = Lee(sec, key, gap);
    return false;
}

bool TConfiguracion::SetValorStr(const char* sec, const char* key, const char* text) {
    const Dentro inside(*this);
    TvarConfig* v = Busca(sec, key);
    if (v)
        v->SetValorStr(text, true);
    else
        Write(sec, key, text);
    return v;
}

bool TConfiguracion::SetValorDefault(const char* sec, const char* key) {
    const Dentro inside(*this);
    TvarConfig* v = Busca(sec, key);
    if (!v) return false;
    v->ResetValor();
    std::string gap;
    if (const char* text = default_ ? default_->Lee(sec, key, gap) : nullptr) {
        Write(sec, key, text);
        ReadAgain(*v);
    }
    return true;
}

bool TConfiguracion::IsChosen(const char* sec, const char* key) {
    const Dentro inside(*this);
    std::string gap;
    return text_ && text_->Lee(sec, key, gap);
}

void TConfiguracion::ChangeDefault(const char* sec, const char* key, const char* text) {
    const Dentro inside(*this);
    if (!default_ || !default_->Set(sec, key, text)) return;
    if (TvarConfig* v = Busca(sec, key)) ReadAgain(*v);
}

void TConfiguracion::ReadAgain(TvarConfig& first) {
    for (TvarConfig* v = &first; v; v = v->twin_) v->ReInit(), Changed(*v);
}

void TConfiguracion::Register(TvarConfig* v) {
    const Dentro inside(*this);
    const auto [i, isNew] = elements_.try_emplace({v->Sec.View(), v->Key.View()}, v);
    if (isNew) return;
    TvarConfig* last = i->second;
    while (last->twin_) last = last->twin_;
    last->twin_ = v;
}

void TConfiguracion::Forget(TvarConfig* v) {
    const Dentro inside(*this);
    listeners_.erase(v);
    const auto i = elements_.find({v->Sec.View(), v->Key.View()});
    TvarConfig* previous = i->second;
    if (previous != v) {
        while (previous->twin_ != v) previous = previous->twin_;
        previous->twin_ = v->twin_;
        return;
    }
    elements_.erase(i);
    if (TvarConfig* other = v->twin_) elements_.emplace(Nombre{other->Sec.View(), other->Key.View()}, other);
}

TvarConfig* TConfiguracion::Busca(const char* sec, const char* key) const {
    const auto i = elements_.find({sec, key});
    return i == elements_.end() ? nullptr : i->second;
}

const char* TConfiguracion::Lee(const char* sec, const char* key, std::string& gap) const {
    if (!text_) return nullptr;
    const char* value = text_->Lee(sec, key, gap);
    return value ? value : default_->Lee(sec, key, gap);
}

void TConfiguracion::Write(const char* sec, const char* key, const char* text) {
    if (text_ && text_->Set(sec, key, text)) changed_ = true;
}

void TConfiguracion::WriteTogether(const char* sec, const char* beginning) {
    const Dentro inside(*this);
    if (text_ && text_->MarkChanged(sec, beginning)) changed_ = true;
}

void TConfiguracion::Entra() {
    lock_.lock();
    ++inside_;
}

void TConfiguracion::Sale() {
    const bool due =
        --inside_ == 0 && changed_ && std::chrono::steady_clock::now() - written_ > kWriteInterval;
    lock_.unlock();
    if (due) Guarda();
}

void TConfiguracion::Guarda() {
    DString error;
    {
        const std::lock_guard keep(saving_);
        std::string text, path;
        IniText::Changes changes;
        {
            const std::lock_guard close(lock_);
            if (!changed_ || path_.empty()) return;
            text = text_->Texto();
            path = path_;
            changes = std::exchange(text_->changes, {});
            changed_ = false;
            written_ = std::chrono::steady_clock::now();
        }
        // Another copy of the program may have changed other keys.
        std::string itsOwn;
        if (DString ignored; !changes.whole && ReadFile(path.c_str(), itsOwn, ignored) && !itsOwn.empty()) {
            IniText disk(itsOwn, IniText::LAST_Counts);
            for (const auto& [name, value] : changes.values) disk.Set(name.first, name.second, value);
            text = disk.Texto();
        }
        TFicheroZKV f;
        const bool open = f.Abre(
            path.c_str(), TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe, &error);
        const bool written = open && f.PonTokenBin(text.data(), text.size());
        const bool saved = open && f.CierraEx(written, &error) && written;

        const std::lock_guard close(lock_);
        if (!saved) {
            changed_ = true;
            text_->changes.values.merge(changes.values);
            text_->changes.whole |= changes.whole;
        }
        if (saved || warned_) {
            warned_ = !saved;
            return;
        }
        warned_ = true;
        if (!error.strlen()) error << "Can't write file " << path.c_str();
    }
    TellAbout(error);
}
