#pragma once

#include <functional>
#include <vector>

#include "base/TTemps.h"

class TBaliza;
class TBalizasBase;
class TDatosGPSActual;
class TErrorPr;
class TPuntVol;
class TRuta;
struct TConfigPuerto;
struct TPuntoCoord;

// One NMEA 0183 sentence, read or to be sent: "$", fields between commas, "*", the checksum, CR LF.
//
// To read: Lee, a look at `kind` or `firstField`, then the reader of that kind. To send: the first field, one
// writer, then Forma_Str_Enviar. Values are metres, m/s, radians and kelvin; datum -1 is the internal one.
// Each thread uses objects of its own.
class TComandaNMEA_Base {
public:
    DString kind;        // "GGA": the first field without its talker, unless it has three letters or fewer
    DString firstField;  // "GPGGA"
    DString text;        // all that followed the "$"
    TPalabrasStr words;  // the fields that were read, the first one too; "" beyond them
    std::vector<DString> toSend;

    void Forma_Str_Enviar(DString& line) const;

    static int Calcula_Checksum(const char* bytes, int length = -1);
    // An empty time is now; without a date that of `time` stays.
    static void Lee_Hora(TTempsUTC& time, const char* hhmmss, const char* ddmmyy = nullptr);
    static void Pon_Hora(const TTempsUTC& time, DString& field);
    static double Lee_Altura4(const char* first, const char* firstUnit, const char* second,
                              const char* secondUnit);

protected:
    DString body_;  // cut into `words`
};

class TComandaNMEA : public TComandaNMEA_Base {
public:
    int checksum = 0;  // as computed
    bool hasChecksum = false, checksumValid = false;

    // ---- Reading (SentenceReading.cpp) ----
    bool Lee(const char* line, TErrorPr& error);  // false for a bad frame, not for a wrong checksum
    static bool Lee_Coordenada(const char* value, const char* hemisphere, double& degrees);
    static bool Lee_Posicion(TPuntoCoord& point, const char* latitude, const char* northSouth,
                             const char* longitude, const char* eastWest, int datum);  // its altitude stays

    // False: too few fields, or a position that can't be read.
    bool Lee_Punt_Tiempo_Real_GGA(TDatosGPSActual& fix,
                                  const TConfigPuerto& port) const;  // near its last time
    bool Lee_Punt_Tiempo_Real_RMC(TDatosGPSActual& fix, const TConfigPuerto& port) const;
    bool Lee_Punt_Tiempo_Real_GLL(TDatosGPSActual& fix, const TConfigPuerto& port) const;
    bool Lee_Punt_Tiempo_Real_GGAM(TDatosGPSActual& fix, const TConfigPuerto& port) const;
    void Lee_Punt_Tiempo_Real_WPL(TDatosGPSActual& fix, const TConfigPuerto& port) const;
    bool Lee_Comanda_WPL(TPuntoCoord& point, DString& name, const TConfigPuerto& port) const;
    bool SettingsAllow() const;  // fixes from sentences of its kind
    // By its talker: "GP", "GN"… Instruments repeat a receiver's place as "II", late and rounded.
    bool IsOfReceiver() const;
    // GGA, RMC and GGAM, as far as the settings allow them; GSV and GSA are gathered, and answer false.
    bool Lee_Posicion_NMEA(TDatosGPSActual& fix, const TConfigPuerto& port, const char* previousKind) const;

    // False: it has no such value. What instruments don't know they leave blank.
    bool Lee_Velocidad_Rumbo_Real_VTG(float& speed, float& course, float& magneticCourse) const;
    bool Lee_Rumbo_Aparente_HDT(float& heading) const;  // of VHW, too
    bool Lee_Punto_Sonda_DBT(float& depth) const;
    bool Lee_Profundidad_DPT(float& depth) const;  // with its offset: from the surface, or below the keel
    bool Lee_Corredera(float& waterSpeed) const;
    bool Lee_Relative_Wind(float& speed, float& angle) const;
    bool Lee_Viento_MWV(TDatosGPSActual& fix) const;  // apparent or true, as it says
    bool Lee_Water_Temperature(float& temperature) const;
    bool Lee_Datos_Difigly_D(TDatosGPSActual& fix) const;
    bool Lee_Datos_Difigly_d(TDatosGPSActual& fix) const;
    bool Lee_Datos_VABD(TDatosGPSActual& fix) const;
    bool Lee_Datos_CATUA(TDatosGPSActual& fix) const;

    // ---- Writing (SentenceWriting.cpp). Negative decimals of minutes mean three ----
    static void Pon_Coordenada(double degrees, DString& value, DString& hemisphere, bool isLatitude,
                               int decimals);
    static void Pon_Posicion(const TPuntoCoord& point, DString& latitude, DString& northSouth,
                             DString& longitude, DString& eastWest, int datum, int decimals);
    // "GGA", "RMC" or "GGAM"; this one adds the first field itself.
    void Pon_Punt_Tiempo_Real(const char* sentence, const TDatosGPSActual& fix, int decimals);
    void Pon_Baliza_WPL(const TBaliza& waypoint);

    // ---- The dialects of devices (DeviceSentences.cpp). Readers throw TErrorPr ----
    // A route's waypoints are looked up in `known`, and appended.
    void Lee_Baliza_Mag(TBaliza& waypoint) const;
    void Lee_Punt_Track_Mag(TPuntVol& point) const;
    void Lee_Ruta_Mag(TRuta& route, const TBalizasBase& known, int& total, int& index, bool named) const;
    static bool IsMagellanSymbol(std::string_view word);  // the code behind a route's waypoint: "a" to "ap"
    void Pon_Baliza_Mag(const TBaliza& waypoint);
    void Pon_Punt_Track_Mag(const TPuntVol& point, bool withNameField = false);  // files have that field
    void Pon_Ruta_Mag(const TRuta& route, int total, int index);

    void Lee_Baliza_MLR(TBaliza& waypoint, int = 0) const;
    void Lee_Punt_Track_MLR(TPuntVol& point, int& number) const;
    void Lee_Ruta_MLR(TRuta& route, const TBalizasBase& known, int& total, int& index) const;
    void Pon_Baliza_MLR(const TBaliza& waypoint);
    void Pon_Punto_MapaMLR(const TPuntoCoord& point, bool first);
    void Pon_Ruta_MLR(const TRuta& route, int total, int index);  // five waypoints from index × 5 on

    void Lee_Baliza_Galileo(TBaliza& waypoint) const;
    void Pon_Baliza_Galileo(const TBaliza& waypoint);
    static void Set_Nom_CurtLlarg(DString& name, const TBaliza& waypoint);

private:
    bool PositionAt(int word, TPuntoCoord& point, int datum) const;
    bool FixPositionAt(int word, TDatosGPSActual& fix, const TConfigPuerto& port) const;
    void RequireWords(int count, const char* message) const;
    void RequirePosition(TPuntoCoord& point, int datum, const char* message) const;
    void AddPosition(const TPuntoCoord& point, int datum, int decimals = -1);
    void AddNumber(double value, int decimals);
    void AddFields(std::initializer_list<const char*> fields);
    void AddText(DString field);
};

// A sentence to be sent, with its first field: "GP" and the name.
struct TComandaNMEA_Tx : TComandaNMEA {
    explicit TComandaNMEA_Tx(const char* name, const char* talker = "GP");
};

// The same for flight instruments: "PBR" and the name.
struct TComandaNMEA_Tx_Galileo : TComandaNMEA_Tx {
    explicit TComandaNMEA_Tx_Galileo(const char* name) : TComandaNMEA_Tx(name, "PBR") {}
};

// Receivers know waypoints by their names: gives each place one of its own, of so many letters at most. For a
// copy that is to be written. `taken` is what the receiver takes of a waypoint's name: plain capitals.
using DeviceName = std::function<DString(const TBaliza&)>;
void GiveDeviceNames(TBalizasBase& waypoints, size_t longest = std::string::npos,
                     const DeviceName& taken = nullptr);
