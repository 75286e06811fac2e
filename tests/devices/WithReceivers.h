#pragma once
#include <gmock/gmock.h>

#include "devices/ReceiverHost.h"
#include "devices/TListaProtocolos.h"
#include "devices/TProtocolos.h"
#include "devices/TTracksDisp.h"
#include "devices/standins/StandIn.h"
#include "document/WithDocument.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "geo/positions/Distances.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Jobs run as the user's commands run them, on stand-in devices; what he is told is in `messages`.
class WithReceivers : public WithDocument, public ReceiverHost {
protected:
    void SetUp() override {
        WithDocument::SetUp();
        Protocolo.host = this;
        setenv("VARNOGPS_PORTS", "", 1);
        setenv("VARNOGPS_VOLUMES", volumes.c_str(), 1);
        AddWaypoint(places, "HOME", 2.5, 41.25).SetSubString(TBaliza::Description, "OUR HOUSE");
        AddWaypoint(places, "LAKE", 3.125, 42.5);
        AddWaypoint(places, "PEAK", 1.75, 40.5);
        for (TBaliza& place : places) place.Coord.alt = 522;
        route.nombre = "TOUR.rte";
        route.Anyade(places);
    }
    void TearDown() override {
        // The host goes first, so that `Protocolo` never points at a fixture that is being
        // destroyed.
        Protocolo.host = nullptr;
        WithDocument::TearDown();
    }

    int ChooseTrackToDownload(const TVectorTracksDisp& list) override {
        for (const TTracksDisp& track : list) offered.push_back(track.Nombre.c_str());
        // `choice` is an index into the list, while the answer is the track's own number: with 1,
        // that of the second track offered.
        return list[choice].Numero;
    }
    // Tells whether reading was on and turns it off in one step, so a second call in a row gives
    // false.
    bool SuspendLiveReading() override { return std::exchange(reading, false); }
    void ResumeLiveReading() override { reading = true, resumptions++; }

    static void Plug(const std::string& paths, const char* protocol, int number = 0, int baud = -1) {
        setenv("VARNOGPS_PORTS", paths.c_str(), 1);
        TConfigPuerto& settings = Config->puertos[0];
        settings.protocolName = protocol, settings.puerto = number, settings.velocidad = baud;
    }

    // A connection as the live reader has it.
    struct Live {
        bool Connect() { return LProtocolos->ConectaL(monitor, version, ORDER_Live, 0, port, true, error); }
        bool Poll() {
            return LProtocolos->Actual()->Pregunta_Datos_Actual(fixes, port, false, error, monitor);
        }
        TDatosGPSActual& Fix() { return fixes.Ultimo(); }
        // The members outlive this body, so the port still exists when it is disconnected.
        ~Live() { LProtocolos->Actual()->Desconecta(port); }

        TEventoGPSMonitor monitor;
        TPuertoCom port;
        TDatosVersionGPS version;
        TErrorPr error;
        TVecDatosGPSActual fixes;
    };

    bool SendTrack(TVolGPS* track) {
        VectorP<TVolGPS> list;
        list.Anyade(track);
        return Protocolo.Envia_Vuelos(list);
    }
    bool GetTracks(int number = TRACK_All) {
        // The comma empties `tracks` first and drops that result; only the download decides what
        // is returned.
        return tracks.Vacia(), Protocolo.Bajar_Track(tracks, true, number);
    }

    void ExpectThePlaces(const TBalizasBase& list, double metres = 2) {
        // This leaves only the helper, not the test that called it, and keeps `i` within `places`
        // below.
        ASSERT_EQ(list.Numero(), places.Numero());
        for (int i = 0; i < list.Numero(); i++) {
            EXPECT_STREQ(list[i].GetSubString(TBaliza::Name), places[i].GetSubString(TBaliza::Name));
            EXPECT_LT(Distancia(list[i].Coord, places[i].Coord), metres);
        }
    }
    void ExpectPlacesAndRouteToComeBack() {
        ASSERT_TRUE(Protocolo.Enviar_Balizas(places) && Protocolo.Bajar_Balizas(files)) << Said();
        ExpectThePlaces(files[0]);
        ASSERT_TRUE(Protocolo.Enviar_Ruta(route) && Protocolo.Bajar_Ruta(routes)) << Said();
        ASSERT_EQ(routes.Numero(), 1);
        EXPECT_STREQ(routes[0].nombre.nom_fitx_sinext(), "TOUR");
        ExpectThePlaces(routes[0]);
    }
    std::string Said() const { return messages.empty() ? "" : messages.back(); }

    const Path volumes = raiz / "volumes";
    TBalizas places;
    TRuta route;
    VectorP<TBalizas> files;
    VectorP<TRuta> routes;
    VectorP<TVolGPS> tracks;
    std::vector<std::string> offered;
    int choice = 1, resumptions = 0;
    bool reading = false;
};
