#pragma once
#include <memory>

#include "base/TTemps.h"
#include "elements/TElementoGPS.h"
#include "geo/math/Vector3D.h"
#include "geo/positions/TPuntoCoord.h"
#include "tracks/TDatosTramoTrack.h"

class TBaliza;
class TCamposPuntVol;
class TDatosExtraCampos;
class TFitxCont;
class TRkBaliza;
struct TDataPointPlugIn;

// What is known about a point's fix, in 32 bits with the rest of its temperature.
struct TFlagsPunt {
    static constexpr uint8_t kNoHeading = 255;

    uint8_t valid_fix : 1 = 1;
    uint8_t valid_altitude : 1 = 1;
    uint8_t selected : 1 = 0;
    uint8_t joined : 1 = 1;          // to the previous point: that step is drawn and counted
    uint8_t leg_end : 1 = 1;         // an automatic leg ends here
    uint8_t tenths : 3 = 0;          // of a kelvin, that `Temperatura` leaves over: 0 to 4
    int8_t satellites = -1;          // negative: unknown
    uint8_t heading = kNoHeading;    // in steps of two degrees
    uint8_t LetraIGC : 7 = 0;        // the fix letter as it was read, 0: none
    uint8_t painted_ground : 1 = 0;  // `AlturaSuelo` is what the 3D view made do with
};

// Which altitude counts for a point that has both.
enum class AltitudeSource { Barometric, Gps };
AltitudeSource ChosenAltitudeSource();  // by the settings; loops ask once

// One recorded point of a track. Metres, m/s, kelvin and seconds since 1970 UTC.
//
// Points are kept by the million, so what few of them have lies behind one pointer, and is read and set by
// functions. They lie side by side in their track and move when it is edited: who holds one across an edit
// holds a RefElemento. Projected and screen positions and the colour are asked of the track.
class TPuntVol final : public TElementoGPS {
public:
    static constexpr float kNoAltitude = -9000;  // -999 or less is none
    static constexpr float kNoVario = -1000;     // -100 or less is none
    static constexpr uint8_t kNoReading = 255;

    TPuntoCoord Coord;  // its altitude is the one shown when there is no other
    TFlagsPunt Estado;
    TTemps64_UTC Temps;
    double DistAcum = -1;    // from the start of the track; negative: not known
    float AlturaSuelo = -1;  // of the ground; -1: not known, -2: asked for in vain
    float AlturaGPS = kNoAltitude, AlturaBaro = kNoAltitude;
    float VelSuelo = 0;  // as recorded; 0: none
    float Vario = kNoVario;
    uint8_t Pulso = kNoReading, Cadencia = kNoReading, VelRPM = kNoReading, Temperatura = kNoReading;

    explicit TPuntVol(TElementoGPS* parent = nullptr);
    TPuntVol(TElementoGPS* parent, const TPuntVol& other);
    TPuntVol(const TPuntVol& other) : TPuntVol(nullptr, other) {}
    TPuntVol(TPuntVol&& other) noexcept;
    TPuntVol& operator=(const TPuntVol& other);  // keeps its parent, if it has one
    TPuntVol& operator=(TPuntVol&& other) noexcept;
    ~TPuntVol() override;
    void InitNULL();  // all as new, but for the position, the time and the fix letter
    void ImponPropsOtro(const TPuntVol&) {}

    // ---- Sensors. Getters answer -1 for none; a value out of range is stored as none ----
    int GetHRMPulso() const { return TieneHRMPulso() ? Pulso + kLowestPulse : -1; }
    int GetRPMCadencia() const { return TieneRPMCadencia() ? Cadencia : -1; }
    float GetRPMVelocidad() const { return TieneRPMVelocidad() ? VelRPM * 0.25f : -1; }
    float GetTemperatura() const;
    void SetHRMPulso(int beats);           // 31 to 284
    void SetRPMCadencia(int rpm);          // 0 to 254
    uint8_t SetRPMVelocidad(float speed);  // 0 to 63
    void SetTemperatura(float kelvin);     // -30 to 97 °C, to the tenth
    bool TieneHRMPulso() const { return Pulso != kNoReading; }
    bool TieneRPMCadencia() const { return Cadencia != kNoReading; }
    bool TieneRPMVelocidad() const { return VelRPM != kNoReading; }
    bool TieneTemperatura() const { return Temperatura != kNoReading; }

    // ---- Altitudes, time and place ----
    float Altura() const { return Altura(ChosenAltitudeSource()); }
    float Altura(AltitudeSource source) const {
        const bool gps = AlturaGPS > -999, baro = AlturaBaro > -999;
        if (gps != baro) return gps ? AlturaGPS : AlturaBaro;
        if (!gps && Coord.alt >= -999) return Coord.alt;
        return source == AltitudeSource::Gps ? AlturaGPS : AlturaBaro;
    }
    void SetAltura(float a) { AlturaGPS = AlturaBaro = Coord.alt = a; }
    void SetAlturaGPS(float a) { AlturaGPS = Coord.alt = a; }
    void SetAlturaBaro(float a) { AlturaBaro = a; }
    void SetAlturaGPSBaro(float gps, float baro);
    TTemps GetTime(bool local) const;
    void SetTime(const TTemps& t, bool local);
    void Set_Pos(const TPuntoCoord& c);  // with its altitude, when it has one
    void Set_Coord_PorDefecto();         // for files without positions
    bool VerificaValores();              // an implausible position is no valid fix

    // ---- What few points have. Setting a default takes no memory ----
    float VelAire() const { return rare_ ? rare_->air_speed : 0; }
    float VelViento() const { return rare_ ? rare_->wind_speed : 0; }       // negative: none
    int DirViento() const { return rare_ ? rare_->wind_direction : 0; }     // whole degrees
    float DistAcum2() const { return rare_ ? rare_->route_distance : -1; }  // along the navigated route
    vector3D Aceleraciones() const { return rare_ ? rare_->acceleration : vector3D(0, 0, 0); }
    void SetAirSpeed(float speed) { SetAirSpeed(speed, false); }
    void SetDerivedAirSpeed(float speed) { SetAirSpeed(speed, true); }
    void SetWindSpeed(float speed) { SetWind(speed, DirViento(), false); }
    void SetWindDirection(int degrees) { SetWind(VelViento(), degrees, false); }
    void SetDerivedWind(float speed, int degrees) { SetWind(speed, degrees, true); }
    // Worked out, not recorded: such values are never stored.
    bool HasDerivedAirSpeed() const { return rare_ && rare_->derived_air_speed; }
    bool HasDerivedWind() const { return rare_ && rare_->derived_wind; }
    void SetDistanceSoFar2(float metres);
    void SetAccelerations(const vector3D& acceleration);

    TDatosTramoTrack* DatosTramo() const {
        return rare_ ? rare_->section.get() : nullptr;
    }                                                                // one starts here
    TDatosTramoTrack& CreateSectionData();                           // the one it has, or a new one
    void SetSectionData(std::unique_ptr<TDatosTramoTrack> section);  // null: none starts here
    std::unique_ptr<TDatosTramoTrack> TakeSectionData();
    TDatosExtraCampos* ExtraCampos() const { return rare_ ? rare_->fields.get() : nullptr; }
    TDatosExtraCampos& CreateExtraFields();

    // ---- The attached waypoint, which carries name, symbol and files ----
    TRkBaliza* Baliza() const { return rare_ ? rare_->waypoint.get() : nullptr; }
    TRkBaliza& CreateWaypoint();  // the one it has, or a new one at its place and time
    void QuitaContenedor();       // deletes it
    static void MueveContenedor(TPuntVol& from, TPuntVol& to);  // unless `to` has one
    void Asocia_Baliza(const TBaliza& model);
    void Asocia_Icono_Descr(const char* pack, const char* icon, const DString& description);
    void Asocia_Icono_Descr(const TStringNomFitx& icon, const DString& description);
    // Files keep the waypoint's symbol and name as an attachment, the logo.
    void OldContenedor_to_Baliza();
    void Baliza_to_OldContenedor_Logo(TFitxCont& logo) const;
    bool Lee_Contenedor(const DString& line, TElementoGPS* owner, bool of_section);  // of a TRK or IGC file
    bool EsProtected() const { return Baliza() || DatosTramo(); }  // reducing a track keeps it

    // ---- As an element ----
    void Pinta_Elemento(IDCcoord& dc, TParamsSubTDib* sub, TTElementoGPS_Sels* sels) override;
    void Nom__Elemento(DString& text) override;
    TContenedor* GetContenedor(int = -1) override;
    TContenedor* CreateContenedor(TElementoGPS* = nullptr) override;
    void Cambia_Datums_Todo(int from, int to) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    TElementoGPS* Retorna_Val_Campo_Elemento(TEnumCampo field) override;
    bool AnyadeSubCampos(TCampos& fields, TEnumCampo group) override;
    bool Incre_Extremos(TRectCoord& r) override;
    bool Clonate(TParamsClonate& p) const override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool TieneHijos() const override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    bool Get_Lista_Campo(IDCcoord*, TEnumCampo, VectorP<TValCampo>&) override { return false; }
    void VectorQ_ReAllocked() override;
    int Dragable(int mode, int) override;
    bool Aceptas_Drag(TElementoGPS& e, bool drop) override;
    bool Desplaza_a(TPuntoCoord& c, int, EMoveFlags flags) override;
    bool Desplaza_Todo(const vector2D& metres, float gps, float baro, const TDifTemps& time) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    bool Saca_Hijo(TElementoGPS& child) override;
    TPuntoCoord* CoordPtr(int) override { return &Coord; }
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;
    bool Asocia_Icono(const TDibIGyMask& icon, long long, const TPuntoCoord&) override;
    size_t MemoriaUsada() override;

    // ---- Records in files (formats/) ----
    // Those of text and XML files are read and written with their formats.
    void Guarda_BIN(TFicheroZKV& file, EProyeccion form, const TCamposPuntVol& fields);
    void Lee_BIN(TFicheroZKV& file, EProyeccion form, const TCamposPuntVol& fields);
    bool GravaStream(TFicheroStreamElementoGPS& s) override;
    bool LeeStream(TFicheroStreamElementoGPS& s) override;
    void Guarda_PlugIn(TDataPointPlugIn& record) const;  // its size and sensors are left to the caller
    bool Lee_PlugIn(const TDataPointPlugIn& record);
    bool Hay_Icono_Course_Garmin(int& type, DString& name) const;  // its waypoint is a point of a course

private:
    friend class PointBlock;
    static constexpr int kLowestPulse = 30;

    struct Rare {
        Rare();
        ~Rare();
        std::unique_ptr<TDatosTramoTrack> section;
        std::unique_ptr<TRkBaliza> waypoint;
        std::unique_ptr<TDatosExtraCampos> fields;
        vector3D acceleration{0, 0, 0};
        float air_speed = 0, wind_speed = 0, route_distance = -1;
        int wind_direction = 0;
        bool derived_air_speed = false, derived_wind = false;
    };

    Rare& MakeRare();
    void DropUnusedRare();
    void CopyValues(const TPuntVol& other);
    void CopyRare(const TPuntVol& other);
    void SetAirSpeed(float speed, bool derived);
    void SetWind(float speed, int degrees, bool derived);

    std::unique_ptr<Rare> rare_;
};

// UTC minus local time, as the point's track has it; 0 without one.
TDifTemps Hora_Local_Vol(const TPuntVol* point);
