#pragma once
#include <array>
#include <cmath>
#include <deque>
#include <functional>
#include <list>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "navigation/LiveModes.h"
#include "navigation/PortReading.h"
#include "navigation/fleet/TAlarmaCampo.h"
#include "navigation/mobile/TOdometros.h"

class TBaliza;
class TDatos_VarnoGPS;
class TDatosMovilMovingMap;
class TDatosMovilMovingMapPlayTrack;
class TErrorPr;
class TEventoGPS;
class TGeoCode;
class TListaGeoCodes;
class TThreadTiempoReal;
class TTrackRutaBase;
class TVolGPS;

enum ETypeFavorites : int { FAVOURITES_Destinations = 0, FAVOURITES_Itinerary = 1 };

// What the GPS is doing, as its field and its picture tell it.
enum GpsState : int {
    GPS_Off = 0,
    GPS_Connecting = 2,
    GPS_Silent = 3,
    GPS_NoPosition = 4,
    GPS_Position = 5,
    GPS_Simulated = 6,
};

// All that is live on the map: the mobiles, the ports that feed them, the alarms and the destinations.
//
// The document has one (`Flota()`). A port's thread only reads; its fixes wait until the main thread, told by
// kLiveMessage, takes them. All here belongs to the main thread. What acts on "the selected mobile" does
// nothing without one.
class TControlFlota : public TElementoGPS {
public:
    using Mobile = TDatosMovilMovingMap;

    TControlFlota(TElementoGPS* parent, TDatos_VarnoGPS& document);
    ~TControlFlota() override;

    // ---- Ports (Ports.cpp) ----
    void Activate(int port, TEventoGPS* sink);  // -1: without a port
    void Activa_Puerto(int port, TEventoGPS* sink);
    void Cierra_Puerto(int port);  // the fixes that still wait are taken first
    void Desactivate(int port);    // ... and its mobiles stop, with their recordings saved
    void Desactiva_Todos();
    TThreadTiempoReal* Port(int port) const;  // null: it is closed

    // Hands the fixes that wait to their mobiles, and calls `each` after every one.
    enum class Taken {
        All,
        More,  // the time is up
        Held,  // a job holds a track that the next one would change
    };
    Taken TakeFixes(int port, bool& dataChanged, const std::function<void(Mobile&)>& each = {},
                    double ms = HUGE_VAL);
    int AnyadePuntos(int port, const TDatosGPSActual& fix, bool& repaint, bool& dataChanged);  // the mobile
    int NumMovil_APRS(int port, const TDatosGPSActual& fix, bool& dataChanged);  // finds or makes it
    void NuevoEstadoGPS(const TDatosGPSActual& state, int port = PORT_Gps);

    bool EsActivo() const;  // a port is open, or a mobile active
    bool EsActivo(int port) const { return port < 0 ? EsActivo() : Port(port) != nullptr; }
    bool EsActivoNoSim() const;
    bool EsActivoSim() const;
    bool EsActivoPos() const;
    bool EsActivoGPS() const;
    bool EsActivoAmigos() const { return Port(PORT_Friends); }
    int EstaGravandoTrack() const;  // a RecordingState
    GpsState GetEstadoGPS() const;
    int GetEstadoFriends(DString* text) const;
    const TDatosGPSActual& GpsRecord() const { return states_[PORT_Gps]; }  // its last fix or state

    // ---- Mobiles (TControlFlota.cpp). Numbers change when one comes or goes. ----
    Mobile& operator[](int number) { return mobiles_[number]; }
    auto begin() { return mobiles_.begin(); }
    auto end() { return mobiles_.end(); }
    Mobile* MovilPropio() const { return own_; }
    Mobile* MovilSeleccionado(bool orOwn = false);
    int nMovilSeleccionado();
    int Movil_Mas_Reciente(bool preferOwn) const;
    Mobile* MovilVirtualPartner() const;  // plays the track that the own mobile follows
    Mobile* Busca_Movil_Id(const char* id) const;
    Mobile* Find(const TElementoGPS* e) const;    // if it is one of them; the pointer may be a stale one
    int VueloPropio(const TVolGPS* track) const;  // the one that records it, or -1
    void Selecciona_Otro();
    void Cambia_Seleccionado(int number);
    void Cambia_Seleccionado(Mobile* mobile);
    void Desactivate(Mobile* mobile);  // these two delete it
    void Desactivate(const char* id);
    void Cancela_Referencias_A(const TElementoGPS* e);  // it goes, with all below it
    bool Uses(const TElementoGPS* e);                   // one of them does

    TPuntoCoord Ultimo();  // these three of the selected one; empty without one
    TPuntoCoord Destino();
    TPuntoCoord CoordParadoMedio();
    void Set_Punt_Mouse(const TPuntoCoord& place, const TPointIG& pixel);

    // ---- Recording ----
    void SaveRecordings(bool onlyDue);
    void ReportSaveFailure(const DString& error);  // the window is told by LIVE_SaveFailed
    DString TakeSaveFailure() { return std::exchange(saveFailure_, ""); }
    void SaveTotals();  // odometers, maxima and the chronometer, in the settings

    void Actualiza_Cronometro();  // it runs while the trip is recorded
    void Reset_Cronometro() { chronometer_ = decltype(chronometer_)(); }
    void Reset_Odometro(ETiposOdometro kind, double unit = 0, int timeUnitMs = 0);
    bool GetOdoData(ETiposOdometro kind, double& value, bool& countingDown);
    void Reset_Altura_Maxima();
    void Reset_Velocidad_Maxima();
    void Reset_Potencia_Maxima();

    // ---- Navigation and destinations (Destinations.cpp) ----
    void Ini_Navegacion(TBaliza& waypoint);
    void Ini_Navegacion(TTrackRutaBase* line, int leg, bool routed);
    void Ini_Navegacion_Itinerario(TTrackRutaBase* line, int leg);
    void RememberLeg(const Mobile& mobile);  // it has come to another one of its line
    void DropSavedLine();      // what is kept of a line with changes, once the user has saved them
    void ForgetNavigation();   // the next start offers to go on no longer
    bool goesOnLater = false;  // the session ends: it does offer that
    void Cancela_Navegacion();
    void End_Training();
    bool Is_Training();
    bool GetDestination(TGeoCode& address);
    TBaliza* Busca_Proximidad();  // the waypoint of the followed line that the selected mobile is at

    void CreaNuevoWptHistorico(const TGeoCode& destination);
    TListaGeoCodes& Historics();                             // the newest first
    TGeoCode* GetUltimaHistorics();                          // null: none
    const TGeoCode* AddressLedTo(const TPuntoCoord& place);  // a house that he asked for; null: none there
    TBaliza* GetUltimaBalizaHistorics();  // the fleet's own waypoint, which the next call overwrites
    TListaGeoCodes& GetMyDestinations(ETypeFavorites kind);
    TGeoCode* GetHomeG();
    void SetHomePosition(const TGeoCode& address);

    // ---- The simulator (Simulator.cpp) ----
    Mobile* Ini_Simulador_1(TTrackRutaBase* line);
    Mobile* Ini_Simulador_n(TTrackRutaBase* line, bool select);
    void Fin_Simulador();
    // A played track that isn't followed has reached other attachments, so many seconds ago, at that speed.
    std::function<void(TContenedor&, double seconds, float speed)> onPlayedAttachments;

    // ---- Alarms (Alarms.cpp) ----
    void ReadAlarms();
    TListaAlarmas& Alarms();
    TAlarmaCampo* Busca_Alarma(TEnumCampo field);
    TAlarmaCampo& Busca_o_Crea_Alarma(TEnumCampo field);
    TAlarmaCampo& OwnAlarm(TEnumCampo field);  // the program's, for an arrival or a lap, beside the user's
    void Comprobar_Alarma(TEnumCampo field, TValCampo& value, bool metric, bool notify);
    void CheckAlarms(Mobile& mobile);  // after a fix: all that are set, whether a panel shows them or not
    void Reset_Todas_Alarmas();        // those that still hold are told again
    std::function<void(int command, const char* param)> onCommand;  // of an alarm; is to run it later

    // ---- Painting (FleetPainting.cpp) ----
    void Pinta(IDCcoord& dc);
    void Pinta_Icono_Estado(IDC& dc, const TRectIG& r);
    int Localiza_Movil(IDCcoord& dc, int tolerance, const TPointIG& pixel);              // -1: none
    TElementoGPS* Localiza_Movil_e(IDCcoord& dc, int tolerance, const TPointIG& pixel);  // ... or its friend

    // ---- As an element ----
    void Vacia() override;  // saves the recordings; a new first mobile stays
    int Numero() const override { return mobiles_.Numero(); }
    TElementoGPS* ElemN(int i) override;
    bool TieneHijos() const override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    TElementoGPS* ObtenHijoSelect() override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    void Obten_Campos_Listas(TCampos& fields) override;
    bool Incre_Extremos(TRectCoord& r) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    bool Saca_Hijo(TElementoGPS& child) override;
    void Cambia_Datums_Todo(int from, int to) override;  // of the destinations that are kept
    void TeModifique(TeModifiqueParam* = nullptr) override {}
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;

private:
    void CreaMovil0();
    Mobile& Add(std::unique_ptr<Mobile> mobile, int number = -1);
    std::unique_ptr<Mobile> Take(Mobile& mobile);
    void DeleteMobiles();
    void Reindex();
    void Index(Mobile& mobile, int number);
    Mobile* MobileOf(int port, const TDatosGPSActual& fix) const;
    Mobile& Crea_Nuevo_Movil(int port, const TDatosGPSActual& fix);
    void Crea_Track_Movil(Mobile& mobile, const TDatosGPSActual& fix, bool& dataChanged);
    bool MustWait(int port, const TDatosGPSActual& fix) const;
    void TellState(const TDatosGPSActual& before, const TDatosGPSActual& now);
    Mobile& StartPlayer(TTrackRutaBase* line, Mobile* reused, int number);
    void Notify(TAlarmaCampo& alarm, bool above);
    void Show(const TAlarmaCampo& alarm,  // name, number and unit
              const std::function<void(const char*, const char*, const char*)>& show);
    bool PartnerField(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p);
    void Check(TAlarmaCampo& alarm, TValCampo& value, bool metric, bool notify);
    DString ArmedAlarms();

    TDatos_VarnoGPS& document_;
    VectorP<Mobile> mobiles_;
    std::unordered_map<std::string, Mobile*> byId_;
    std::unordered_set<const TElementoGPS*> members_;
    std::array<Mobile*, PORT_Count> ofPort_{};  // those without an id
    Mobile *own_ = nullptr, *selected_ = nullptr, *simulator_ = nullptr, *lastFed_ = nullptr;

    std::array<std::unique_ptr<TThreadTiempoReal>, PORT_Count> threads_;
    std::array<TDatosGPSActual, PORT_Count> states_;
    std::array<std::deque<PortReading>, PORT_Count> waiting_;
    TTempsUTC lastFixTime_;
    TOdometro::Clock chronometer_;
    DString saveFailure_;

    std::unique_ptr<TListaGeoCodes> historics_, destinations_, itinerary_;
    std::unique_ptr<TBaliza> lastDestination_;
    TListaAlarmas alarms_{this};
    std::list<TAlarmaCampo> ownAlarms_;
    bool alarmsRead_ = false;
};

// One of the three rows of the box that tells a port's state by its colour.
void Pinta_Icono_Estado_MovingMap(IDC& dc, const TRectIG& r, const TDatosGPSActual& state, int row);
void Pinta_Icono_Estado_EnviosMovingMap(IDC& dc, const TRectIG& r, const char* text, const DString& error);
