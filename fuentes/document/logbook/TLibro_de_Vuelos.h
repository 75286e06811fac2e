#pragma once
#include <span>

#include "document/logbook/BookPeriods.h"
#include "document/logbook/TCabeceraVol.h"
#include "elements/fields/TCampos.h"
#include "files/TFicheroZKV.h"

struct TDatosGraficasBarras;
struct TGraficasBarras;

// The log book: a summary of each flight, shown by year and month, on the map, and as aggregates.
//
// It has no store. Opening it always fails, and so does all that would read a flight's track back; flights
// stay in it while the program runs, and come and go as a GPX file. Indexes are positions in `flights`,
// -1: none. Times are local. Main thread only.
class TLibro_de_Vuelos : public TElementoGPS {
public:
    static constexpr int kFirstDataPosition = 48;  // in its file

    TLibro_de_Vuelos();
    ~TLibro_de_Vuelos() override;

    VectorP<TCabeceraVol> flights{100, 50, true};  // as they were added; only the book removes them
    DString display_name;
    bool open = false;
    bool trackserver_client = false;  // it takes no flights
    bool true_tracks = false;         // it lists the files of `track_index`
    bool show_on_map = false;
    TCampos hint_fields;
    int selected_id = -1;
    std::unique_ptr<TBasedatosLogbook> database;  // nobody makes one
    std::span<const TIndexElemRect> track_index;
    TFicheroZKV file;

    // ---- Opening (TLibro_de_Vuelos.cpp) ----
    bool Init(DString& error);
    bool LeeLibro(DString& error);
    bool Obten_Nom_Libro(TStringNomFitx& name) const;
    bool Verifica_Libro_Vuelo() const;  // its file exists
    bool Abre_Fitx(const TStringNomFitx&, DString&) { return false; }
    bool Crea_Libro(DString& error);
    bool Migracion_ACCESS(DString&, TMonitorProc*) { return false; }
    void Cierra_();  // the flights go
    void Lee_Lista();
    bool Abierto() const { return flights.Numero() > 0; }
    bool Libro_Access() const { return database != nullptr; }
    bool Libro_Cliente_Trackserver() const { return trackserver_client && open; }
    bool Libro_Admin_Trackserver() const { return false; }
    void SendOnClose();

    // ---- Adding. The answers only tell whether the store took it; a refusal leaves an error ----
    // The track gets the name of a flight of the book. `mobile` and `date` may be null.
    int Anyade(TVolGPS& track, DString& error, int& id, const char* mobile, const TTempsLocal* date);
    bool Guarda(TVolGPS& track, DString& error, int& id, bool = true, bool = true);  // unless it is there
    int Anyade_Vuelo_Vacio(DString& error);                                          // 0: refused
    bool Abre_Vuelo_Flotas(const char* mobile, const TTempsLocal& day, TVolGPS& track, DString& error);
    int Busca_ID_Libre() { return next_id_++; }
    bool Calcula_Nom_Despegue(TVolGPS& track) const;  // after a flight that took off within 10 km

    // ---- Finding ----
    int Busca(const TVolGPS& track) const;  // one at the same time
    int Busca_Pos(const TStringNomFitx& name) const;
    static int Busca_Id_Nom(const TStringNomFitx& name);
    int Posicion_Vuelo(int id) const;
    int Busca_Pos_Flotas(const char* mobile, const TTempsLocal& day) const;
    bool Busca_Vuelos(const TVolGPS& track, DString& error) const;  // true: one is, which the error tells
    TVolGPS* TrackOf(const TElementoGPS* e) const;  // of that flight, if it is one and has it open
    TTempsLocal Hora_Primer_Track() const;
    int Get_Posicion_Lista() const;

    // ---- What would need the store ----
    bool Abre_Vuelo(const TStringNomFitx& name, TVolGPS& track, DString& error, DString* = nullptr) const;
    bool Abre_Vuelo(int, TVolGPS&, DString&, DString*) const { return false; }
    bool Modifica_Vuelo(int, TVolGPS&, DString&, bool, bool) { return false; }
    bool Abre_Vuelos_Fecha(const TTempsLocal& from, const TTempsLocal&, VectorP<TVolGPS>&, DString&) const;
    bool Elimina_Vuelo(int) { return true; }
    void Actu_Acumulados(int) {}
    void Reordena() {}
    void Recalcula_Todo(bool) {}
    void Sincroniza_Tracks(VectorP<TVolGPS>&) {}
    bool Imprime_Pagina(IDC&, TRectIG&, int) { return false; }
    DString Mensaje_Aviso() const { return {}; }

    // Those of that day go. `latest`: the last take-off that is left, June 2004 at the earliest.
    bool Elimina_Vuelo_Flotas_Fecha(const TTempsLocal& day, DString&, TTempsLocal& latest);

    // ---- On the map, while `show_on_map` ----
    void Pinta(IDCcoord& dc) const;
    bool Incre_Extremos(TRectCoord& r) override;
    int Localiza_Vuelo(const IDCcoord& dc, int tolerance, const TPointIG& pixel) const;  // its id, or -1
    TCabeceraVol* Busca_Objeto_en(const IDCcoord& dc, const TPointIG& pixel, int& index);

    // ---- As an element ----
    void Actu_Meses();
    void Nom__Elemento(DString& text) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& icon_file) override;
    bool TieneHijos() const override { return Abierto(); }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;  // the years
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    bool Aceptas_Drag(TElementoGPS& e, bool drop) override { return drop && e.Tipo() == OBJ_Track; }
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    int PuedeCopiarCortarPegarBorrar() override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;
    void Obten_Campos_Props(TCampos& fields) override { AddAggregateFields(fields); }
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    void Hint_Elemento(THintElementoParams& p) override;
    void Obten_Str_Vuelo_Num(int index, DString& text, const char* separator);
    static void AddAggregateFields(TCampos& fields);
    bool DescribeAggregate(TEnumCampo field, const TTemps& from, const TTemps& to, TValCampo& value,
                           TParamsRetValCampo& p) const;

    // ---- Aggregates (Aggregates.cpp). An interval holds its start, but not its end ----
    // One more flight or track; `weight` changes only for the average speed.
    void Recalcula_Valor_Barra(double before, double& after, TEnumCampo field, int index,
                               double& weight) const;
    static void Recalcula_Valor_Barra_Tramo(double before, double& after, TEnumCampo field, TVolGPS& track,
                                            double& weight);
    bool Calcula_Valor_Barra3(TEnumCampo field, const TTemps& from, const TTemps& to, double& value,
                              double& weight) const;
    // Of the tracks, or without any list of its flights. The chart stays as it is when none has a date.
    void Calcula_Graficas(TGraficasBarras& chart, const TDatosGraficasBarras& request,
                          VectorP<TVolGPS>* tracks) const;

    // ---- Files (BookFiles.cpp) ----
    bool Lee_Libro_GPX(const TStringNomFitx& name, DString& error);  // adds its flights
    bool Guarda_Libro_GPX(const TStringNomFitx& name, DString& error) const;
    static void Pon_Inicio_Track(TFicheroZKV& out, int id);
    static bool Lee_Inicio_Track(TFicheroZKV& in, int, DString& error);
    // These four work on `file`, open for binary reading and writing.
    bool Verifica_Consistencia(DString& error);
    void Guarda_Pos_Tabla(int position);
    void Guarda_Lista();
    void Modificacion_Tamanyo_Vuelo(int index, int size);

private:
    bool RefusesFlights(DString& error) const;
    int FlightAt(const IDCcoord& dc, int tolerance, const TPointIG& pixel) const;

    std::map<int, TAnysLibroVol> years_;
    int next_id_ = 1;
};

TLibro_de_Vuelos& Libro_de_Vuelos();  // the program's, made at its first use

// The file of a track server's table for a country and the track's kind of aircraft; false: it has none.
bool Compon_Nombre_Trackserver(TStringNomFitx& name, const char* country, const TVolGPS& track);
