/*
 * Checks how the signature of an IGC file survives saving, editing, live recording and joining.
 * The tests load or record a track, change it, and write it with Saved or Record; OpensAs then
 * reads the bytes into a fresh track, returns the kind of signature found and leaves the number of
 * points in points. A recorder's own signature and the program's are told apart throughout.
 */
#include "elements/fields/Fields.h"
#include "formats/igc/IgcSignature.h"
#include "tracks/WithFlights.h"
#include "tracks/WrittenPoints.h"
#include "tracks/editing/TrackTools.h"

class Signature : public WithFlights {
protected:
    std::string Saved(TVolGPS& t) {
        EXPECT_TRUE(t.GravateComo(folder / "saved.igc", error)) << error.c_str();
        return folder.Lee("saved.igc");
    }
    int OpensAs(const std::string& igc) {
        TVolGPS opened;
        EXPECT_TRUE(opened.Lee(folder.Set("opened.igc", igc), error));
        points = opened.NumeroPuntos();
        return opened.Tipo_Firma();
    }
    void Record(TVolGPS& live, int first, int end) {
        for (int i = first; i < end; i++) {
            // Point i comes i seconds after noon, so a recording that goes on from its point count
            // keeps its times in order.
            live.Anyade_Punto_cp(Point(At(0, 10 * i), i));
            ASSERT_TRUE(live.GravateAppendReduciendo(error, 100)) << error.c_str();
        }
    }

    const std::string plain = MadeFlight().Circle(1, 50, 1).Igc(), foreign = plain + "G12AB\r\nG34CD\r\n";
    int points = 0;
};
INSTANTIATE_TEST_SUITE_P(Editions, Signature, kBothEditions);

TEST_P(Signature, ARecordersFileStaysUntilItIsEdited) {
    TPuntoCoord aside = At(500, 500);
    TVolGPS other;
    other.Anyade_Punto_cp(Point(aside, -5));
    // The bool says whether the recorder's file must come back byte for byte. A new colour, line
    // width or icon leaves it so; a changed point, pilot or title costs it the signature.
    const std::pair<std::function<void()>, bool> edits[] = {
        {[] {}, true},
        {[&] {
             Edit(track, CAMPO_TrackColour, 255), Edit(track, CAMPO_TrackLineWidth, 5), track.TeModifique();
         },
         true},
        {[&] { Edit(track, CAMPO_TrackIcon, 0, "a.png"), track.Calcula_Vientos(); }, true},
        {[&] { track.Cambia_Datums_Todo_R(0, 1, true); }, true},
        {[&] { track.Desplaza_a(aside, 3, DESPL_Normal); }, false},
        {[&] { track.Inserta_Punto(3, aside, true); }, false},
        {[&] { track.Elimina_Punto(3, false); }, false},
        {[&] { track.puntos[3].AlturaGPS++; }, false},
        {[&] { track.Invertir(); }, false},
        {[&] { track.Importa_Puntos_Merge(other); }, false},
        {[&] { track.Corta_Track(5, other); }, false},
        {[&] { track.Crea_Nuevo_Tramo(4); }, false},
        {[&] { Edit(track, CAMPO_TrackPilot, 0, "Eva"); }, false},
        {[&] { Edit(track, CAMPO_TrackTypeOfAircraft, 0, "Kite"); }, false},
        {[&] { Edit(track, CAMPO_TrackStartingPlace, 0, "Hill"); }, false},
        {[&] { Edit(track, CAMPO_TrackContestNumber, 0, "7"); }, false},
        {[&] { Edit(track, CAMPO_TrackNotes, 0, "Bumpy"); }, false},
        {[&] { Edit(track, CAMPO_TrackTitle, 0, "Morning"); }, false},
    };
    for (int row = 0; const auto& [edit, stays] : edits) {
        SCOPED_TRACE(row++);
        Read(track, foreign);
        edit();
        const std::string saved = Saved(track);
        EXPECT_EQ(saved == foreign, stays);
        EXPECT_EQ(OpensAs(saved), stays ? TVolGPS::kForeignSignature : TVolGPS::kUnsigned);
        EXPECT_EQ(points, track.NumeroPuntos());
    }
    Read(track, foreign);
    // Signing must not replace the signature that the file already has.
    track.Firma_Vuelo_VarnoGPS();
    EXPECT_EQ(Saved(track), foreign);
    track.TeGuarde();
    Edit(track, CAMPO_TrackPolar, 0, "club_glider.POL");
    EXPECT_FALSE(track.Modificado());  // nothing to ask about at the end
    Edit(track, CAMPO_TrackPilot, 0, "Eva");
    EXPECT_TRUE(track.Modificado());
}

TEST_P(Signature, TheOwnOneIsTheDigestOfTheFileAndTheKey) {
    Read(track, plain);
    track.Firma_Vuelo_VarnoGPS();
    const std::string saved = Saved(track), body(SignedPart(saved)), record = saved.substr(body.size());
    // Files that users have rely on this key.
    const TStringNomFitx keyed = folder.Set("keyed", body + "744083303198440901");
    // md5sum prints lower-case digits and the record has upper-case ones. tr touches the file name
    // too, but only the first 32 characters are used below.
    ASSERT_EQ(
        std::system(
            (std::string("md5sum ") + keyed.c_str() + " | tr a-f A-F > " + folder.Ruta() + "/sum").c_str()),
        0);
    EXPECT_EQ(record, "GAA23DE96" + folder.Lee("sum").substr(0, 32) + "\r\n");

    std::string changed = saved;
    // In a B line, twelve past the line break is the first decimal of the latitude's minutes.
    // Flipping its lowest bit turns a digit into its neighbour, 4 into 5, so the line stays
    // readable and only the digest fails.
    changed[changed.find("\nB") + 12] ^= 1;
    // A signature may be split over G lines, with a blank inside and another line after it; a
    // changed point or a changed prefix loses it.
    const std::pair<std::string, int> files[] = {
        {saved, TVolGPS::kOwnSignature},
        {body + record.substr(0, 20) + "\r\nG " + record.substr(20) + "Lafterwards\r\n",
         TVolGPS::kOwnSignature},
        {changed, TVolGPS::kUnsigned},
        {body + "GAA23DE95" + record.substr(9), TVolGPS::kUnsigned},
    };
    for (const auto& [file, signature] : files) EXPECT_EQ(OpensAs(file), signature);

    Read(track, saved);
    track.Elimina_Inicio(1);
    EXPECT_EQ(OpensAs(Saved(track)), TVolGPS::kOwnSignature);
    // The old signature is dropped first, so the last check depends on what signing does while
    // es_curso is set.
    track.Cancela_Firma(TVolGPS::kDropAnySignature);
    track.es_curso = true;
    track.Firma_Vuelo_VarnoGPS();
    EXPECT_EQ(OpensAs(Saved(track)), TVolGPS::kUnsigned);
}

TEST_P(Signature, ARecordingStaysSignedAsItGrows) {
    const TStringNomFitx name = track.nombre = folder / "live.igc";
    track.Firma_Vuelo_VarnoGPS();
    Record(track, 0, 5);
    EXPECT_EQ(OpensAs(folder.Lee("live.igc")), TVolGPS::kOwnSignature);
    EXPECT_EQ(points, 5);

    // Both rounds go on with the same file, so the tampered one comes last: 5 points become 8,
    // then 11, and the damage stays.
    for (const bool tampered : {false, true}) {  // in a later run
        TVolGPS again;
        if (std::string file = folder.Lee("live.igc"); tampered)
            file[file.find("\nB") + 12] ^= 1, folder.Set("live.igc", file);
        ASSERT_TRUE(again.Lee(name, error));
        // The points just read are in the file already; expecting count + 3 makes sure that none
        // of them is appended again.
        MarkWritten(again);
        const int count = again.NumeroPuntos();
        Record(again, count, count + 3);
        EXPECT_EQ(OpensAs(folder.Lee("live.igc")), tampered ? TVolGPS::kUnsigned : TVolGPS::kOwnSignature);
        EXPECT_EQ(points, count + 3);
    }
}

TEST_P(Signature, PiecesOfOneRecordingJoinSigned) {
    // A piece's last point is 20 s after its first, so the gap to the next piece is exactly pause.
    // Ten minutes still keep the signature; a second more loses it.
    for (const double pause : {600, 601}) {
        VectorP<TVolGPS> pieces;
        for (const double start : {0.0, 20 + pause}) {
            TVolGPS& piece = pieces[pieces.Anyade(new TVolGPS)];
            FillStraight(piece, 3, 100, 0, start);
            piece.Firma_Vuelo_VarnoGPS();
        }
        ASSERT_TRUE(Une_Tracks(pieces, error, false, true, false));
        EXPECT_EQ(pieces[0].Vuelo_Firmado(), pause == 600);
    }
}
