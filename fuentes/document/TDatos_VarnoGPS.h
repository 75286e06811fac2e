#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "base/DString.h"
#include "base/TStringNomFitx.h"
#include "base/TTemps.h"
#include "base/Vectors.h"
#include "elements/TElementoGPS.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/lifetime/TGarbage_TElementoGPS.h"
#include "elements/undo/TUndoEditElementoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TPuntoCoord.h"

class FileNameIndex;
class GroundHeights;
class TBaliza;
class TBalizas;
class TBalizasBase;
class TCallbackVarno;
class TCjtoCharts;
class TCjtoPolilineasCoords;
class TConjuntoElemsGPS;
class TControlFlota;
class TDatos_VarnoGPS;
class TDatosGPSActual;
class TDatosMovilMovingMap;
class TGeoCode;
class TLoadedElements;
class TMapa;
class TRelieve;
class TRelieves;
class TRuta;
class TSimulador3D;
class TTrackRutaBase;
class TVecBalizas;
class TVecBalizasPOIs;
class TVecRutas;
class TVecVuelos;
class TVolGPS;
struct TDatosDiaCalendario;
struct TMapaDownload;
struct TRectCoordi;
enum EAlgoritmoTrackRuta : int;
struct TTipoInvalidate;

// One kind of data of the document, brought by the room that knows it.
struct DocumentCollection {
    // How the data tree shows it among what is loaded.
    enum InTree {
        NO,        // not at all: another node lists it
        CHILDREN,  // a node of its own, or its children in its place when the user prefers fewer branches
        ALONE,     // always as a node of its own, while it isn't empty
        CHILDREN_ONLY,  // its children in its place
    };

    std::unique_ptr<TElementoGPS> node;  // its root; answers for what lies below it
    std::vector<TTipoObjetoGPS> tipos;   // the elements that `add` takes
    // Takes the element over and answers true; else leaves it to the caller.
    std::function<bool(TElementoGPS&, DString& error)> add;
    std::function<bool()> isEmpty;  // nothing in it that the user opened
    std::function<size_t()> memoria;
    std::function<void()> forgetFolders;  // its data folders are scanned again when next shown
    // Values of the document that this collection knows.
    std::function<bool(TEnumCampo, TValCampo&, TParamsRetValCampo&)> campo;
    LanguageText texto{};  // the node's name; its letter is 0 without one
    bool capital = false;  // the name gets a capital letter
    InTree tree = CHILDREN;
};

// Where a track or route that is played back stands.
struct TAnimador09 {
    TTempsUTC tiempo;
    bool paused = false;
    bool rewinding = false;
    bool advancing = false;
    TTrackRutaBase* track = nullptr;  // not owned
    float speedDivisor = 1;

    float Get_Velocidad_Anim() const;  // seconds of the track in a real one; negative backwards, 0 paused
    // The time at which that one is shown: the same, or as long after its own start
    // (Play/Animation_Time_Mode).
    TTempsUTC TempsVol(const TTrackRutaBase& other) const;
    void Advance(int milliseconds);  // once a tick, however many are played
};

// Who gets what happens to live positions, from the threads that read them.
class TEventoGPS {
public:
    virtual ~TEventoGPS() = default;
    virtual void Post_Message(unsigned message, unsigned a, unsigned b) = 0;
    virtual void Post_MessageNew(unsigned message, unsigned a, unsigned b) = 0;
    virtual int GetEvent(unsigned&, unsigned&, unsigned&) { return 0; }
};

// The document: all the data that the user has open. The main window owns the only one.
//
// The data lies in collections, one for each kind, in the order of the data tree; all operations that don't
// ask for a certain kind go through them. Main thread only.
class TDatos_VarnoGPS {
public:
    explicit TDatos_VarnoGPS(TElementoGPS* parent);  // the root of the data tree
    TDatos_VarnoGPS(const TDatos_VarnoGPS&) = delete;
    TDatos_VarnoGPS& operator=(const TDatos_VarnoGPS&) = delete;
    virtual ~TDatos_VarnoGPS();

    // The window. flags and answers are those of TElemsIO::MessageBoxIO; with bit 30 the answer is 1 and
    // nothing is shown.
    virtual int MessageBoxGPS(const char* text, const char* title, int flags, int arg = 0,
                              TCallbackVarno* cb = nullptr);
    // A field left its limits; encima: upwards.
    virtual int AlertPopup(const char* field, const char* value, const char* unit, int above);
    virtual void FollowAlert(const char* field, const char* value, const char* unit);  // while it is shown
    // Loaded data changed; encaja: the view is to show all of it.
    virtual void Modificado_Objetos(bool fit, TElementoGPS* e) = 0;
    virtual void InvalidateAll(const TTipoInvalidate* type) = 0;
    virtual void Invalidate(const TTipoInvalidate* type) = 0;
    virtual double GetEscalaPorcent() { return 1; }
    virtual double GetEscalaMPix() { return 1; }
    virtual bool Verifica_Objeto(const TElementoGPS* e);  // it is loaded: ask before using a kept pointer
    virtual bool MensajeVarnoGPSAPI_F_2(const char*, DString&) { return false; }
    // ---- Menus. `lines`: the set that is edited, or null.
    virtual void SetMenuPopupEditMapaVectorial(TVectorComandas& menu, bool editing,
                                               TCjtoPolilineasCoords* lines);
    virtual void SetMenuPopupEditRelive(TVectorComandas& menu, bool editing);
    virtual void SetMenuPopupEditTrack(TVectorComandas& menu, bool editing);
    void SetMenuPopupEditMapaVectorial_Multiple(TVectorComandas& menu, TCjtoPolilineasCoords* lines,
                                                TElementoGPSMultipleProps& selection);
    void Rellena_Command_Popup_SendTo(TTipoObjetoGPS kind, TVectorComandas& menu, TElementoGPS* e);

    // An empty element of a kind, the caller's; null for kinds that can't be made this way.
    static TElementoGPS* CreaElementoGPS(TTipoObjetoGPS type, TElementoGPS* parent);

    bool Anyade_Objeto(TElementoGPS* e, DString& error);  // true: the document owns it now
    // Gives an element, and its file, another name. Without an extension it keeps its own.
    bool Renombra_Elemento(TElementoGPS* e, const char* name);
    bool DatosVacio() const;  // nothing that the user opened
    size_t Memoria_Usada() const;
    void Init_Nombres();       // the nodes' names in the user's language
    void ClearManagerFiles();  // data folders are scanned again when they are next shown
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p);

    // ---- Finding. The element if it is open and of that class, else null; the pointer may be a stale one.
    TVolGPS* Busca_Vuelo(const TElementoGPS* e);
    TRuta* Busca_Ruta(const TElementoGPS* e);
    TTrackRutaBase* Busca_TrackRuta(const TElementoGPS* e);
    TBalizas* Busca_Balizas(const TElementoGPS* e);
    TBaliza* Busca_Waypoint(const TElementoGPS* e);  // of a file, route or track
    TMapa* Busca_Mapa(const TElementoGPS* e);        // sub-maps too
    TMapa* Busca_MapaRel(const TElementoGPS* e);     // ... or the map that an elevation model shows
    TDatosMovilMovingMap* Busca_MovingMap(const TElementoGPS* e);  // ... or the one that records that track
    TRelieve* Busca_Relieve(const TElementoGPS* e);
    TBalizas* Busca_ArchivoBalizasDe(const TBaliza*);
    // The same file is the same resolved path; letter case counts.
    TElementoGPS* Busca_Elemento_GPS_nom(const TStringNomFitx& name);
    // These append, each element once. Routes count as waypoint files too.
    void ObtenTodosElemsTipo(VectorP<TElementoGPS>& found, TTipoObjetoGPS kind);
    void ObtenTodosElems_Trk(VectorP<TVolGPS>& found);
    void GetElemsPintar(TTipoObjetoGPS kind, VectorP<TElementoGPS>& found);  // in the order of painting
    // Widens the rectangle to the data; `bySettings`: to the kinds that the user chose, if there are any.
    void Incre_Extremos(TRectCoord& area, bool bySettings);

    // ---- What is under the mouse, among all that is painted. `best` is in pixels, -1: nothing.
    TBaliza* Localiza_Baliza(const TPointIG& pixel, const TPuntoCoord& place, float& best, IDCcoord& idc);
    // The index of the list's waypoint that is nearer than `best`, which becomes its distance; else -1.
    int Compara_Punto_Balizas(TBalizasBase& list, const TPuntoCoord& place, float& best,
                              const TPointIG& pixel, IDCcoord& idc);
    // Either `waypoint` or `leg` is an index, the other -1.
    TRuta* Localiza_Ruta(const TPuntoCoord& place, float& best, int& waypoint, const TPointIG& pixel,
                         int& leg, IDCcoord& idc);
    int Localiza_Relieve_Proximo(const TPuntoCoord& place, bool withHidden);  // in Relieves(), or -1
    // Appends the waypoints, POIs and speed cameras whose alarm a position sets off: that of the followed
    // route first, then as in the collections. `distance` is that to the camera, or else to the route's.
    bool Busca_Proximidad(const TPuntoCoord& position, float course, float speed, float& distance,
                          VectorS<TBaliza*>& found);

    // ---- Saving. Members of sets are saved by their set. False: cancelled, or failed.
    void Obten_Modificados(VectorP<TElementoGPS>& changed);
    void GetElemParaGuardar(VectorP<TElementoGPS>& changed);  // those that the automatic save looks at
    bool Guardar_Todo(bool ask);
    bool Guarda_Vuelos_Preguntando(bool ask);
    bool Guarda_Rutas_Preguntando(bool ask);
    bool Guarda_Mapas_Preguntando(bool ask);
    bool Guardar_Relieves_Preguntando(bool ask);
    bool Guarda_Mapa_Preguntando(TMapa& map, bool ask);
    bool Guarda_Elementos(VectorP<TElementoGPS>& list, bool oneByOne);
    bool Guarda_Elementos_autoguardar();  // false too when there was nothing to save
    bool Pregunta_Firma_Editable(TElementoGPS& e, bool changesPoints);

    // ---- Opening and closing. The calling thread reads; null: failed.
    TElementoGPS* Abre_Archivo_pr(TTipoObjetoGPS kind, const TStringNomFitx& name, const char* options,
                                  DString& error, TMonitorProc* monitor);
    TMapa* Abrir_Archivo_Chart(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                               const char* options);
    // A GPX or KML file: its only element, or else a set.
    TElementoGPS* Abrir_Perfil_xml(const TStringNomFitx& name, DString& error, TMonitorProc* monitor);
    // What ReadFile (formats/FileReading.h) has read, on any thread, the main one takes out of the list.
    TElementoGPS* AddReadFile(TTipoObjetoGPS kind, const TStringNomFitx& name, const char* options,
                              VectorP<TElementoGPS>& read, DString& error, TMonitorProc* monitor = nullptr);
    bool Anyade_Archivo_Balizas(TBalizas& file);    // false: one of that name is open
    void Abre_BalizasPoi(TMonitorProc* = nullptr);  // reads POIs and speed cameras anew, in the background
    void Reabriendo_Archivo(TElementoGPS* e);       // the user has opened it once more
    void Cierra_Elementos_Inexistentes();  // those whose file is gone, unless they are new or changed
    // Once it isn't connected: its open files close, or leave it if they are new or changed.
    void PartFromPhone();
    // Show the members of a set in their collections, and take a set's members, or one, out of them. The sets
    // do both themselves.
    bool Conjunto_Arbol_Anyade(TElementoGPS& setOrMember);
    bool Conjunto_Arbol_Cierra(TElementoGPS& setOrMember);

    // ---- Conversions
    void Convierte_Ruta_a_Track(TRuta& route, TVolGPS& track, bool = true);
    void Convierte_Track_a_Ruta(TVolGPS& track, EAlgoritmoTrackRuta algorithm, double tolerance);  // adds it
    void Convierte_Ruta_a_Waypoints(TRuta& route, TBalizas& file);
    // false: it misses a waypoint
    bool Extrae_Subtrack_por_Ruta(TVolGPS& track, TRuta& route, TVolGPS& part);
    void Calcula_Paradas_Track(TVolGPS& track);  // marks start, stops and end, in place of all attachments
    void Crea_Parada_Track(TVolGPS& track, int stop, int resume, bool end);
    void Exporta_Waypoints_Termicas(TVolGPS& track);
    void tracks_RecalculaTodos();
    bool Cambia_Datums_Todo(int from, int to);

    // ---- Heights, from `ground`. `slow`: with a wait window if it takes long.
    float Altura_Suelo(const TPuntoCoord& p, bool slow, float unknown);
    // Of a track's points; `message` tells the outcome. Other elements are set down on `server`.
    bool Calcula_Altura_Suelo(TElementoGPS* e, TAltServer* server, DString& message, bool markChanged,
                              bool overwrite);
    bool Calcula_Alturas_Ruta(TRuta& route);  // raises what lies below the ground; false: no elevation model
    bool CalculaAlturasWaypoints(TBalizasBase& file, DString&);

    // ---- Maps
    bool MsgUnSoloMapaRaster();  // exactly one is open; else tells the user
    // Fills `target` with a rectangle of a vector map. Without `source`: of the only open one, into a file
    // that the user names.
    bool CrearSubmapaSelect(TMapa* source, TMapa& target, const TRectCoord& area, bool,
                            TMonitorProc* monitor);
    // of the only elevation model, into a file that he names
    void CrearSubDEMSelect(const TRectCoordi& area);
    void Pinta_Relieve_Vect(IDCcoord& idc);  // the outlines of the elevation models
    // The file of the map that a download script describes; only `mode` 1 is known.
    bool DescargaMapa2006(const char* script, TStringNomFitx& file, TRectCoord&, int mode, const char*);
    bool DescargaMapa2006b(TMapaDownload& download, TRectCoord*, TStringNomFitx& file);
    bool DescargaMapa2006c(TMapaDownload& download, TStringNomFitx& file);

    // ---- Other programs and the live track
    void ExecVarnoGPSAPI_datos(int command, DString& arguments);
    // the file for new waypoints; tells the user when it had to be opened
    TBalizas* BalizasUserA(bool = true);
    void Enviar_Balizas();                      // to the GPS: of all files, after a question
    void Enviar_Rutas(TElementoGPS* selected);  // those in it; else all of them, after a question
    void Enviar_Tracks(TElementoGPS* selected);
    bool Envia_Ruta_GPS(const TRuta& route);
    bool Envia_Archivo_Email(const TStringNomFitx& file);
    TVolGPS* Crea_Track_MovingMap(const TStringNomFitx& name, bool& created);  // goes on in an existing file
    TTrackRutaBase* GetAnimationTrack();                                       // null once it is closed
    // Opens the port, or closes it when it is open. `withGps` false: the fleet starts without a port.
    void Inicia_Moving_Map(bool withGps, bool withoutRealTime, int port);
    TDatosMovilMovingMap* Ini_Simulador(bool everyTrack);  // answers the mobile of the played one
    // The fix of a mobile that plays a track, at the play time. False: the playing has ended, or is paused.
    bool Ev_Timer_Animador(TDatosMovilMovingMap& mobile, TDatosGPSActual& fix, bool& isNew);
    void RefreshNetCategory();

    // ---- Questions of panels
    void GetDatosDiaCalendario(TDatosDiaCalendario& day);  // appends its waypoints and tracks
    static TDibIG* GetIconD(TElementoGPS& e);
    bool HayFotos();
    bool HayElementos3DReal();
    bool SoloCargadoActiveWPT();
    bool IsRightToLeft() const;
    const char16_t* GetCountryKeyboard() const;  // the letters of the user's language
    const char16_t* GetCountryMapKeyboard();     // ... of the map that routes

    // Addresses, from the open maps (operations/Addresses.cpp). The flags are in geocoding/TGeoCode.h.
    // `radius` in metres, `scale` in metres per pixel, `heading` in radians or -1.
    bool Coords_a_Geocode(const TPuntoCoord& point, float radius, TGeoCode& address, int mode = 0,
                          unsigned short projection = 0, float scale = 0, float heading = -1);
    bool GetLocalizacion(const TPuntoCoord& point, DString& text, unsigned short projection = 0);
    // Appends the results, and to `next` the characters that may be typed next. False: nothing matches.
    bool Geocode_a_Coords(const TGeoCode& address, VectorP<TGeoCode>& results, int flags, int limit,
                          DString& next);
    enum GeocodingCaps : int { CAPS_Addresses = 1, CAPS_Countries = 2 };
    int GetAdvGeocodingCaps();
    // Those of the indexed and the open maps. `chosen`: the default country, which it also settles; -1: none.
    bool GetCountryList(VectorS<DString>& countries, int& chosen);

    // The collections.
    TCjtoCharts& Mapas();
    TVecVuelos& Tracks();
    TVecBalizas& Balizas();
    TVecBalizasPOIs& POIs();
    TVecRutas& Rutas();
    TConjuntoElemsGPS& ElementSets();
    TControlFlota& Flota();
    TRelieves& Relieves();
    TSimulador3D& Simulator3D();
    TBalizas& MarinePois();             // the points of marine charts that the user asked about
    TElementoGPS& NavigationPreview();  // a TDatosNavigationPreview

    void AddCollection(DocumentCollection c) { collections_.push_back(std::move(c)); }
    const std::vector<DocumentCollection>& Collections() const { return collections_; }
    // Without branches in the data tree nobody could tick a hidden kind again.
    void ShowUnlistedKinds();
    TElementoGPS* Collection(TTipoObjetoGPS node) const;  // the node of that kind, or null
    TElementoGPS& Empty() { return *empty_; }             // for who needs an element and has none
    TLoadedElements& Loaded() { return *loaded_; }        // stands for the document in the data tree

    // What the view and its commands work on. Not owned; Verifica_Objeto before use.
    TElementoGPS* selected = nullptr;
    TElementoGPS* edited = nullptr;
    TElementoGPS* cameraAnchor = nullptr;  // the 3D camera follows it
    TElementoGPS* lent = nullptr;          // by a window that works on it; counts as loaded, with all below

    TPuntoCoord raton;  // the place under the mouse, empty when there is none
    TAnimador09 animator;
    GroundHeights* ground = nullptr;  // the elevation models
    int roadCategory = -1;            // of the road under the selected mobile, -1: none
    std::unique_ptr<TEventoGPS> gpsEvent;
    VectorP<TElementoGPS> placeholders{3, 3};  // stand in the tree while a branch is being listed
    TUndoEditElementoGPS undo;
    TElementoGPSMultipleProps selection;                // the view's multiple selection
    TElementoGPSMultipleProps selectionProps;           // ... as the property sheet edits it
    VectorP<TElementoGPS> beingDeleted{10, 10, false};  // shown in red until they are taken out
    TGarbage_TElementoGPS garbage;

private:
    class TElementoGPSvacio;
    bool AddMap(TMapa& map, const char* options, DString& error, TMonitorProc* monitor);
    bool HasGround() const;
    void ForEachFile(const std::function<void(TElementoGPS&)>& visit);
    bool IsListedFile(const TElementoGPS* e);
    bool HoldsLivingElement(const TElementoGPS& e);

    std::vector<DocumentCollection> collections_;
    std::unique_ptr<TElementoGPS> empty_;
    std::unique_ptr<TLoadedElements> loaded_;
    std::unique_ptr<TElementoGPS> marinePois_, navigationPreview_;
    std::unique_ptr<FileNameIndex> fileNames_;
};

// Gives a new document its collections, in the order of the data tree. Each room adds its own there. `parent`
// is the root of the data tree.
void CreateCollections(TDatos_VarnoGPS& data, TElementoGPS* parent);
