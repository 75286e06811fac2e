#pragma once
#include <array>
#include <atomic>

#include "files/ini/TvarConfig.h"

// Settings with a value for each navigation profile: a mode (0 off road, 1 on road) and a vehicle (0 to 3).
//
// They answer with the value of the profile in use and assign to it. In the file the eight values stand in
// one line, those of mode 0 first, each followed by "," (numbers) or "|" (texts). A line with fewer values
// gives its first one to the rest. Some settings are the same for every vehicle (`mismo`). Modes and vehicles
// out of range count as the nearest one.
//
// While the user has profiles switched off, all use the place of mode 1, vehicle 2.

class TintConfigRtngMode;

// The profile in use, as the place of its value among the eight.
class TPerfilConfig {
public:
    static constexpr int Num = 8;

    // The settings that choose it; it follows their changes.
    void Une(TConfiguracion& almacen, const TintConfig& UseProfiles, const TintConfig& modo,
             const TintConfigRtngMode& vehiculo);

    int Lugar(bool mismo) const { return lugares_[mismo].load(std::memory_order_relaxed); }
    int Lugar(int modo, int vehiculo, bool mismo) const;
    int Vehiculo(int modo) const;

private:
    const TintConfig* usa_ = nullptr;
    const TintConfigRtngMode* vehiculo_ = nullptr;
    std::atomic<int> lugares_[2] = {2, 0};  // what the defaults of the three settings choose
};

template <class T>
class TnumConfigRtng : public TvarConfig {
public:
    T GetValor() const { return Valor(perfil_.Lugar(mismo_)); }
    T GetValor(int modo) const { return GetValor(modo, perfil_.Vehiculo(modo)); }
    T GetValor(int modo, int vehiculo) const { return Valor(perfil_.Lugar(modo, vehiculo, mismo_)); }
    operator T() const { return GetValor(); }

    void SetValorStr(const char* texto, bool escribir) override;  // true: one value, for the profile in use
    void GetValorStr(DString& texto) override;                    // that one
    void ResetValor() override;

protected:
    TnumConfigRtng(TPerfilConfig& perfil, const char* sec, const char* clave, TConfiguracion& almacen,
                   const char* defecto, bool mismo);
    void Cambia(T valor);

private:
    using Valores = std::array<std::atomic<T>, TPerfilConfig::Num>;

    T Valor(int lugar) const {
        if (SinLeer()) ReadVal2();
        return valores_[lugar].load(std::memory_order_relaxed);
    }
    void Parte(const char* linea);
    DString Linea() const;

    const TPerfilConfig& perfil_;
    const bool mismo_;
    const char* const defecto_;  // a literal
    Valores valores_{};
};

class TintConfigRtng : public TnumConfigRtng<int> {
public:
    TintConfigRtng(TPerfilConfig& perfil, const char* sec, const char* clave, TConfiguracion& almacen,
                   const char* defecto, bool mismo = false)
        : TnumConfigRtng(perfil, sec, clave, almacen, defecto, mismo) {}
    TintConfigRtng& operator=(int valor) { return Cambia(valor), *this; }
};

class TfloatConfigRtng : public TnumConfigRtng<float> {
public:
    TfloatConfigRtng(TPerfilConfig& perfil, const char* sec, const char* clave, TConfiguracion& almacen,
                     const char* defecto, bool mismo = false)
        : TnumConfigRtng(perfil, sec, clave, almacen, defecto, mismo) {}
    TfloatConfigRtng& operator=(float valor) { return Cambia(valor), *this; }
};

// The vehicle of each mode; part of the choice itself.
class TintConfigRtngMode : public TintConfigRtng {
public:
    TintConfigRtngMode(TPerfilConfig& perfil, const char* sec, const char* clave, TConfiguracion& almacen,
                       const char* defecto)
        : TintConfigRtng(perfil, sec, clave, almacen, defecto, true) {}
    TintConfigRtngMode& operator=(int valor) { return Cambia(valor), *this; }
};

// A "|" in a text is stored as "/".
class TstringConfigRtng : public TvarConfig {
public:
    TstringConfigRtng(TPerfilConfig& perfil, const char* sec, const char* clave, TConfiguracion& almacen,
                      const char* defecto, bool mismo = false);

    // Valid until the next change; other threads take `d_str()`.
    void GetValor(DString*& texto) { texto = &Valor(perfil_.Lugar(mismo_)); }
    void GetValor(DString*& texto, int modo) { GetValor(texto, modo, perfil_.Vehiculo(modo)); }
    void GetValor(DString*& texto, int modo, int vehiculo) {
        texto = &Valor(perfil_.Lugar(modo, vehiculo, mismo_));
    }
    const char* c_str() const { return Valor(perfil_.Lugar(mismo_)).c_str(); }
    operator const char*() const { return c_str(); }
    DString d_str() const;

    TstringConfigRtng& operator=(const char* texto) { return SetValorStr(texto, true), *this; }
    TstringConfigRtng& operator=(const DString& texto) { return *this = texto.c_str(); }
    TstringConfigRtng& operator=(const TstringConfig& texto) { return *this = texto.d_str(); }

    void SetValorStr(const char* texto, bool escribir) override;
    void GetValorStr(DString& texto) override { texto = d_str(); }
    void ResetValor() override;

private:
    DString& Valor(int lugar) const {
        if (SinLeer()) ReadVal2();
        return valores_[lugar];
    }
    void Parte(const char* linea);
    DString Linea() const;

    const TPerfilConfig& perfil_;
    const bool mismo_;
    const char* const defecto_;
    mutable std::array<DString, TPerfilConfig::Num> valores_;
};

// Sets or clears one bit, given by its value (16), for the profile in use.
void SetBitConfig(TintConfigRtng& v, int bit, int valor);
