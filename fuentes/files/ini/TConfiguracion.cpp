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
static bool ReadFile(const TStringNomFitx& nombre, std::string& texto, DString& error) {
    if (!TFitxUtils::Verifica_Existencia_Archivo(nombre)) return true;
    TFicheroZKV f;
    if (!f.Abre(nombre, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, &error)) return false;
    if (f.FileSize64() <= kMaxFile) {
        texto.resize(f.FileSize64());
        if (f.LeeTokenBin(texto.data(), texto.size())) return true;
        texto.clear();
    }
    error << "Can't read file " << nombre.c_str();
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

TConfiguracion::TConfiguracion(const char* fichero, bool withoutFile)
    : file_(fichero), withoutFile_(withoutFile) {}

template <class F>
void TConfiguracion::ForEach(F f) const {
    for (const auto& [nombre, primero] : elements_)
        for (TvarConfig* v = primero; v; v = v->twin_) f(*v);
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
        const Dentro dentro(*this);
        if (!text_ && !withoutFile_) {
            error = Abre("");
            ChangedSettings();
        }
    }
    TellAbout(error);
}

DString TConfiguracion::Abre(const char* seed) {
    TStringNomFitx nombre(file_.c_str());
    std::string texto;
    DString error;
    if (!nombre.Path_Absoluto()) {
        TStringNomFitx defecto(nombre);
        defecto.Cambia_Ext("default");
        if (!default_ && defecto.Set_Path_Exe()) ReadFile(defecto, texto, error);
        nombre.Set_Path_AppData();
        TFitxUtils::Crea_Carpeta(nombre, true);
    }
    if (!default_) default_ = std::make_unique<IniText>(texto);

    // What an interrupted save has left is complete.
    TStringNomFitx rest(nombre);
    rest.Texto() << "2";
    if (TFitxUtils::Verifica_Existencia_Archivo(rest)) TFitxUtils::Move_File(rest, nombre);

    texto.clear();
    const bool legible = ReadFile(*seed ? TStringNomFitx(seed) : nombre, texto, error) || *seed;
    path_ = legible ? nombre.c_str() : "";
    text_ = std::make_unique<IniText>(texto, IniText::LAST_Counts);
    changed_ = text_->changes.whole = *seed;
    written_ = std::chrono::steady_clock::now();
    return error;
}

void TConfiguracion::ReInitElems() {
    const Dentro dentro(*this);
    ReadAgain();
    ChangedSettings();
}

void TConfiguracion::ReadAgain() {
    ForEach([](TvarConfig& v) { v.ReInit(); });
}

void TConfiguracion::Listen(const TvarConfig& v, std::function<void()> f) {
    const Dentro dentro(*this);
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
    const Dentro dentro(*this);
    return path_.c_str();
}

void TConfiguracion::Flush() { Guarda(); }

void TConfiguracion::SetByDefault(DString& seed) {
    DString error;
    {
        const std::lock_guard keep(saving_);
        const Dentro dentro(*this);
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

bool TConfiguracion::GetValorStr(const char* sec, const char* clave, DString& texto) {
    const Dentro dentro(*this);
    if (TvarConfig* v = Busca(sec, clave)) return v->GetValorStr(texto), true;
    std::string hueco;
    texto = Lee(sec, clave, hueco);
    return false;
}

bool TConfiguracion::SetValorStr(const char* sec, const char* clave, const char* texto) {
    const Dentro dentro(*this);
    TvarConfig* v = Busca(sec, clave);
    if (v)
        v->SetValorStr(texto, true);
    else
        Write(sec, clave, texto);
    return v;
}

bool TConfiguracion::SetValorDefault(const char* sec, const char* clave) {
    const Dentro dentro(*this);
    TvarConfig* v = Busca(sec, clave);
    if (!v) return false;
    v->ResetValor();
    std::string hueco;
    if (const char* texto = default_ ? default_->Lee(sec, clave, hueco) : nullptr) {
        Write(sec, clave, texto);
        ReadAgain(*v);
    }
    return true;
}

bool TConfiguracion::IsChosen(const char* sec, const char* clave) {
    const Dentro dentro(*this);
    std::string hueco;
    return text_ && text_->Lee(sec, clave, hueco);
}

void TConfiguracion::ChangeDefault(const char* sec, const char* clave, const char* texto) {
    const Dentro dentro(*this);
    if (!default_ || !default_->Set(sec, clave, texto)) return;
    if (TvarConfig* v = Busca(sec, clave)) ReadAgain(*v);
}

void TConfiguracion::ReadAgain(TvarConfig& first) {
    for (TvarConfig* v = &first; v; v = v->twin_) v->ReInit(), Changed(*v);
}

void TConfiguracion::Register(TvarConfig* v) {
    const Dentro dentro(*this);
    const auto [i, nuevo] = elements_.try_emplace({v->Sec.View(), v->Key.View()}, v);
    if (nuevo) return;
    TvarConfig* ultimo = i->second;
    while (ultimo->twin_) ultimo = ultimo->twin_;
    ultimo->twin_ = v;
}

void TConfiguracion::Forget(TvarConfig* v) {
    const Dentro dentro(*this);
    listeners_.erase(v);
    const auto i = elements_.find({v->Sec.View(), v->Key.View()});
    TvarConfig* anterior = i->second;
    if (anterior != v) {
        while (anterior->twin_ != v) anterior = anterior->twin_;
        anterior->twin_ = v->twin_;
        return;
    }
    elements_.erase(i);
    if (TvarConfig* otro = v->twin_) elements_.emplace(Nombre{otro->Sec.View(), otro->Key.View()}, otro);
}

TvarConfig* TConfiguracion::Busca(const char* sec, const char* clave) const {
    const auto i = elements_.find({sec, clave});
    return i == elements_.end() ? nullptr : i->second;
}

const char* TConfiguracion::Lee(const char* sec, const char* clave, std::string& hueco) const {
    if (!text_) return nullptr;
    const char* valor = text_->Lee(sec, clave, hueco);
    return valor ? valor : default_->Lee(sec, clave, hueco);
}

void TConfiguracion::Write(const char* sec, const char* clave, const char* texto) {
    if (text_ && text_->Set(sec, clave, texto)) changed_ = true;
}

void TConfiguracion::WriteTogether(const char* sec, const char* beginning) {
    const Dentro dentro(*this);
    if (text_ && text_->MarkChanged(sec, beginning)) changed_ = true;
}

void TConfiguracion::Entra() {
    lock_.lock();
    ++inside_;
}

void TConfiguracion::Sale() {
    const bool ya =
        --inside_ == 0 && changed_ && std::chrono::steady_clock::now() - written_ > kWriteInterval;
    lock_.unlock();
    if (ya) Guarda();
}

void TConfiguracion::Guarda() {
    DString error;
    {
        const std::lock_guard keep(saving_);
        std::string texto, path;
        IniText::Changes changes;
        {
            const std::lock_guard close(lock_);
            if (!changed_ || path_.empty()) return;
            texto = text_->Texto();
            path = path_;
            changes = std::exchange(text_->changes, {});
            changed_ = false;
            written_ = std::chrono::steady_clock::now();
        }
        // Another copy of the program may have changed other keys.
        std::string itsOwn;
        if (DString ignored; !changes.whole && ReadFile(path.c_str(), itsOwn, ignored) && !itsOwn.empty()) {
            IniText disk(itsOwn, IniText::LAST_Counts);
            for (const auto& [nombre, valor] : changes.values) disk.Set(nombre.first, nombre.second, valor);
            texto = disk.Texto();
        }
        TFicheroZKV f;
        const bool abierto = f.Abre(
            path.c_str(), TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe, &error);
        const bool written = abierto && f.PonTokenBin(texto.data(), texto.size());
        const bool saved = abierto && f.CierraEx(written, &error) && written;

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
