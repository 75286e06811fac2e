#include "files/ini/TConfiguracion.h"

#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "files/ini/TTextoIni.h"
#include "files/ini/TvarConfig.h"

using namespace std::chrono_literals;

static constexpr auto intervalo_escritura = 8s;
static constexpr int aviso_fichero = 34001;
static constexpr long long max_fichero = 64 << 20;  // no settings are that large

// False only when there is a file that can't be read.
static bool LeeFichero(const TStringNomFitx& nombre, std::string& texto, DString& error) {
    if (!TFitxUtils::Verifica_Existencia_Archivo(nombre)) return true;
    TFicheroZKV f;
    if (!f.Abre(nombre, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario, &error)) return false;
    if (f.FileSize64() <= max_fichero) {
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

TConfiguracion::TConfiguracion(const char* fichero, bool sin_fichero)
    : fichero_(fichero), sin_fichero_(sin_fichero) {}

template <class F>
void TConfiguracion::Cada_Uno(F f) const {
    for (const auto& [nombre, primero] : elementos_)
        for (TvarConfig* v = primero; v; v = v->gemelo_) f(*v);
}

TConfiguracion::~TConfiguracion() {
    Guarda();
    Cada_Uno([](TvarConfig& v) { v.Almacen = nullptr; });
}

static void Avisa(const DString& error) {
    if (error.strlen()) Warning_VarnoGPS(aviso_fichero, error, 1);
}

void TConfiguracion::Init() {
    DString error;
    {
        const Dentro dentro(*this);
        if (!texto_ && !sin_fichero_) {
            error = Abre("");
            Cambiados();
        }
    }
    Avisa(error);
}

DString TConfiguracion::Abre(const char* semilla) {
    TStringNomFitx nombre(fichero_.c_str());
    std::string texto;
    DString error;
    if (!nombre.Path_Absoluto()) {
        TStringNomFitx defecto(nombre);
        defecto.Cambia_Ext("default");
        if (defecto.Set_Path_Exe()) LeeFichero(defecto, texto, error);
        nombre.Set_Path_AppData();
        TFitxUtils::Crea_Carpeta(nombre, true);
    }
    defecto_ = std::make_unique<TTextoIni>(texto);

    // What an interrupted save has left is complete.
    TStringNomFitx resto(nombre);
    resto.Texto() << "2";
    if (TFitxUtils::Verifica_Existencia_Archivo(resto)) TFitxUtils::Move_File(resto, nombre);

    texto.clear();
    const bool legible = LeeFichero(*semilla ? TStringNomFitx(semilla) : nombre, texto, error) || *semilla;
    ruta_ = legible ? nombre.c_str() : "";
    texto_ = std::make_unique<TTextoIni>(texto);
    cambiado_ = texto_->changes.whole = *semilla;
    escrito_ = std::chrono::steady_clock::now();
    return error;
}

void TConfiguracion::ReInitElems() {
    const Dentro dentro(*this);
    Relee();
    Cambiados();
}

void TConfiguracion::Relee() {
    Cada_Uno([](TvarConfig& v) { v.ReInit(); });
}

void TConfiguracion::Escucha(const TvarConfig& v, std::function<void()> f) {
    const Dentro dentro(*this);
    oyentes_[&v].push_back(std::move(f));
}

void TConfiguracion::Cambiado(const TvarConfig& v) {
    const auto i = oyentes_.find(&v);
    if (i == oyentes_.end()) return;
    for (const auto& f : i->second) f();
}

void TConfiguracion::Cambiados() {
    for (const auto& [v, funciones] : oyentes_)
        for (const auto& f : funciones) f();
}

DString TConfiguracion::Fichero() {
    const Dentro dentro(*this);
    return ruta_.c_str();
}

void TConfiguracion::Flush() { Guarda(); }

void TConfiguracion::SetByDefault(DString& semilla) {
    DString error;
    {
        const std::lock_guard guarda(guardando_);
        const Dentro dentro(*this);
        texto_.reset();  // so nothing goes into the old text
        cambiado_ = false;
        Cada_Uno([](TvarConfig& v) { v.ResetValor(); });
        Relee();
        if (!sin_fichero_) {
            if (!ruta_.empty()) TFitxUtils::Delete_File(ruta_.c_str());
            error = Abre(semilla);
        }
        Cambiados();
    }
    Avisa(error);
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
        Escribe(sec, clave, texto);
    return v;
}

bool TConfiguracion::SetValorDefault(const char* sec, const char* clave) {
    const Dentro dentro(*this);
    TvarConfig* v = Busca(sec, clave);
    if (v) v->ResetValor();
    return v;
}

void TConfiguracion::Registra(TvarConfig* v) {
    const Dentro dentro(*this);
    const auto [i, nuevo] = elementos_.try_emplace({v->Sec.Vista(), v->Clave.Vista()}, v);
    if (nuevo) return;
    TvarConfig* ultimo = i->second;
    while (ultimo->gemelo_) ultimo = ultimo->gemelo_;
    ultimo->gemelo_ = v;
}

void TConfiguracion::Olvida(TvarConfig* v) {
    const Dentro dentro(*this);
    oyentes_.erase(v);
    const auto i = elementos_.find({v->Sec.Vista(), v->Clave.Vista()});
    TvarConfig* anterior = i->second;
    if (anterior != v) {
        while (anterior->gemelo_ != v) anterior = anterior->gemelo_;
        anterior->gemelo_ = v->gemelo_;
        return;
    }
    elementos_.erase(i);
    if (TvarConfig* otro = v->gemelo_)
        elementos_.emplace(Nombre{otro->Sec.Vista(), otro->Clave.Vista()}, otro);
}

TvarConfig* TConfiguracion::Busca(const char* sec, const char* clave) const {
    const auto i = elementos_.find({sec, clave});
    return i == elementos_.end() ? nullptr : i->second;
}

const char* TConfiguracion::Lee(const char* sec, const char* clave, std::string& hueco) const {
    if (!texto_) return nullptr;
    const char* valor = texto_->Lee(sec, clave, hueco);
    return valor ? valor : defecto_->Lee(sec, clave, hueco);
}

void TConfiguracion::Escribe(const char* sec, const char* clave, const char* texto) {
    if (texto_ && texto_->Pon(sec, clave, texto)) cambiado_ = true;
}

void TConfiguracion::Entra() {
    cerrojo_.lock();
    ++dentro_;
}

void TConfiguracion::Sale() {
    const bool ya =
        --dentro_ == 0 && cambiado_ && std::chrono::steady_clock::now() - escrito_ > intervalo_escritura;
    cerrojo_.unlock();
    if (ya) Guarda();
}

void TConfiguracion::Guarda() {
    DString error;
    {
        const std::lock_guard guarda(guardando_);
        std::string texto, ruta;
        TTextoIni::Changes cambios;
        {
            const std::lock_guard cierra(cerrojo_);
            if (!cambiado_ || ruta_.empty()) return;
            texto = texto_->Texto();
            ruta = ruta_;
            cambios = std::exchange(texto_->changes, {});
            cambiado_ = false;
            escrito_ = std::chrono::steady_clock::now();
        }
        // Another copy of the program may have changed other keys.
        std::string suyo;
        if (DString ignorado; !cambios.whole && LeeFichero(ruta.c_str(), suyo, ignorado) && !suyo.empty()) {
            TTextoIni disco(suyo);
            for (const auto& [nombre, valor] : cambios.values) disco.Pon(nombre.first, nombre.second, valor);
            texto = disco.Texto();
        }
        TFicheroZKV f;
        const bool abierto = f.Abre(
            ruta.c_str(), TFicheroZKV::MF_Escribe | TFicheroZKV::MF_Binario | TFicheroZKV::MF_Seguro, &error);
        const bool escrito = abierto && f.PonTokenBin(texto.data(), texto.size());
        const bool guardado = abierto && f.CierraEx(escrito, &error) && escrito;

        const std::lock_guard cierra(cerrojo_);
        if (!guardado) {
            cambiado_ = true;
            texto_->changes.values.merge(cambios.values);
            texto_->changes.whole |= cambios.whole;
        }
        if (guardado || avisado_) {
            avisado_ = !guardado;
            return;
        }
        avisado_ = true;
        if (!error.strlen()) error << "Can't write file " << ruta.c_str();
    }
    Avisa(error);
}
