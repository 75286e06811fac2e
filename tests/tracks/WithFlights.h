/*
 * Feeds IGC texts to a track by way of a file in a test folder, once for each edition that a suite
 * is instantiated with.
 */
#pragma once
#include "base/TRegistroUsuario.h"
#include "support/TestFolder.h"
#include "tracks/MadeFlight.h"
#include "tracks/WithTracks.h"

// A track that is read from IGC files, in each of the two editions.
class WithFlights : public WithTracks, public testing::WithParamInterface<TRegistroUsuario::Edition> {
protected:
    WithFlights() { Registro.SetEdition(GetParam()); }
    // Registro outlives the test, so the edition is put back for the tests that follow.
    ~WithFlights() override { Registro.SetEdition(TRegistroUsuario::Edition::Perdo); }

    void Read(TVolGPS& into, const std::string& igc) {
        into.Vacia();
        ASSERT_TRUE(into.Lee(folder.Set("flight.igc", igc), error)) << error.c_str();
    }
    void Read(const MadeFlight& flight) { Read(track, flight.Igc()); }

    TestFolder folder;
    DString error;
};

inline const auto kBothEditions =
    testing::Values(TRegistroUsuario::Edition::Perdo, TRegistroUsuario::Edition::Ulsen);
