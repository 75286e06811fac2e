#include "settings/TConfigJoystick.h"

#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

TConfigJoystick ConfigJoystickSiml3D(0), ConfigJoystickPlay3D(1), ConfigJoystickView3D(2),
    ConfigJoystickView2D(3);

DString TConfigJoystick::Seccion() const {
    DString t("Joystick");
    return seccion_ > 0 ? t << seccion_ : t;
}

// Calls f(key, command) for all axes and buttons.
template <class F>
void TConfigJoystick::Cada_Ajuste(F f) {
    for (size_t i = 0; i < Ejes.size(); ++i) f(("Axis" + std::to_string(i + 1)).c_str(), Ejes[i]);
    for (size_t i = 0; i < Bots.size(); ++i) f(("Button" + std::to_string(i + 1)).c_str(), Bots[i]);
}

void TConfigJoystick::Init() {
    if (leido_) return;
    const DString sec = Seccion();
    DString valor;
    Cada_Ajuste([&](const char* clave, int& comanda) {
        Config->GetValorStr(sec, clave, valor);
        if (valor.strlen()) comanda = valor.atoi();
    });
    Config->GetValorStr(sec, "Activated", valor);
    if (valor.strlen()) activado_ = valor.atoi() != 0;
    leido_ = true;
}

void TConfigJoystick::ReInit() { *this = TConfigJoystick(seccion_); }

void TConfigJoystick::Graba() {
    const DString sec = Seccion();
    Cada_Ajuste([&](const char* clave, int comanda) {
        Config->SetValorStr(sec, clave, std::to_string(comanda).c_str());
    });
    Config->SetValorStr(sec, "Activated", activado_ ? "1" : "0");
}

void TConfigJoystick::GetListaComandas(VectorS<DString>& textos) {
    const auto& t = PtrIdiomaDef->Seccion3D;
    textos.Vacia();
    // "None", "Turn", "Accelerate", "Brake", "Tilt"
    for (const char* texto : {PtrIdiomaDef->DudazUZI[163], t[2], t[42], t[43], t[3]}) textos.Anyade(texto);
}

void TConfigJoystick::GetListaComandasBots(VectorS<DString>& textos) {
    const auto& t = PtrIdiomaDef->Seccion3D;
    textos.Vacia();
    for (const char* texto :
         // "None", "New waypoint", "Centre the view", "Change the view", "Brake", "Lower", "Higher"
         {PtrIdiomaDef->DudazUZI[163], PtrIdiomaDef->Balizas[4], t[44], t[45], t[43], t[46], t[47]})
        textos.Anyade(texto);
}

int TConfigJoystick::Busca(TComandasJoystick comanda) const {
    const auto i = std::ranges::find(Ejes, comanda);
    return i == Ejes.end() ? -1 : static_cast<int>(i - Ejes.begin());
}

double TConfigJoystick::Get(TComandasJoystick comanda, const double* posiciones, int n) const {
    const int eje = Busca(comanda);
    return eje >= 0 && eje < n ? posiciones[eje] : 0;
}

void TConfigJoystick::TransfData(const double* posiciones, int n, double escala, TDataJoystick& datos) const {
    static constexpr TComandasJoystick comandas[] = {CJ_Desplazar_X, CJ_Desplazar_Y, CJ_Giro,
                                                     CJ_Inclinacion, CJ_Zoom,        CJ_Desplazar_Altura};
    for (size_t i = 0; i < datos.Ejes.size(); ++i) datos.Ejes[i] = Get(comandas[i], posiciones, n) * escala;
}

void TConfigJoystick::TransfDataB(int actuales, int anteriores, int num_botones, TDataJoystick& datos) const {
    datos.ResetBots();
    for (int i = 0; i < std::min<int>(num_botones, Bots.size()); ++i) {
        const int comanda = Bots[i];
        if (comanda < 0 || comanda >= TDataJoystick::num_comandas_bots) continue;
        const bool ahora = actuales >> i & 1, antes = anteriores >> i & 1;
        datos.Mantenidos[comanda] |= ahora;
        datos.Pulsados[comanda] |= ahora && !antes;
        datos.Soltados[comanda] |= !ahora && antes;
    }
}
