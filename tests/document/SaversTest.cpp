// Every kind of file that the program saves is whole, the old one or the new one, however saving ends.
#include <gmock/gmock.h>

#include "WithDocument.h"
#include "charts/photos/TJpegExif.h"
#include "dem3d/grid/Tdem.h"
#include "document/TPerfil.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/attachments/TContenedor.h"
#include "elements/colours/TColorVariableHipsometrico.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/filetypes/Losses.h"
#include "files/archives/TZipWrite.h"
#include "files/io/FileStamps.h"
#include "files/markup/TGestorXML.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "formats/textimport/TSchemaImportDataGPS.h"
#include "geocoding/TListaGeoCodes.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "maps/element/TMapa.h"
#include "support/KillWriter.h"
#include "tracks/TrackCache.h"
#include "tracks/flight/TPolar.h"
#include "vcl/dialogs/FileDialog.h"
#include "vectormaps/TMapaVectorial.h"

// One kind of file: makes data that grows with `size`, and saves it under the name.
struct Saver {
    const char* name;
    // Returns true on success. The extension of the name tells the format, so one function can
    // serve several lines of the table. A different size must give a different file.
    std::function<bool(const TStringNomFitx& file, int size, DString& error)> save;
    const char* reason = "File too large";  // what the error says; plug-ins can't always tell why
};

// The tests that go through the table save into `folder`, which holds nothing else, so that
// leftovers show. The whole files to compare with are written to another folder by Saved.
class Savers : public WithDocument {
protected:
    // Two sizes, so that an old and a new file can be told apart. They can't grow freely: the
    // roads in SaveVectors and the products in SaveHeights set limits.
    static constexpr int kSmall = 300, kLarge = 1000;
    const Path folder = raiz / "saved";

    void SetUp() override {
        WithDocument::SetUp();
        ListaMapasPlugIn->Init("", "", error);
        std::filesystem::create_directories(folder);
        // The workspaces saved as a.cjt name this file.
        Save(NewTrack("member.trk"), raiz / "member.trk");
    }

    static bool SaveElement(TElementoGPS& e, const TStringNomFitx& file, DString& error) {
        return e.GravateComo(file, error, nullptr, nullptr);
    }
    static bool SaveTrack(const TStringNomFitx& file, int size, DString& error) {
        const std::unique_ptr<TVolGPS> track(NewTrack("a.trk", size));
        track->color = TColoresIG::Black;  // each new one has another
        track->TeGuarde();
        return SaveElement(*track, file, error);
    }
    static void Fill(TBalizasBase& list, int size) {
        // The radius of 2.5 needs a decimal sign, which must stay the same when the language is
        // changed.
        for (int i = 0; i < size; i++) AddWaypoint(list, "Hut", 2 + i * 1e-4, 41).Radio.Set(2.5f);
    }
    template <class List>
    static bool SaveWaypoints(const TStringNomFitx& file, int size, DString& error) {
        List list;
        Fill(list, size);
        return SaveElement(list, file, error);
    }
    static bool SaveSet(const TStringNomFitx& file, int size, DString& error) {
        TBalizas list;
        Fill(list, size);
        // This one calls the GPX writer directly with a list of elements, and not the element's
        // own GravateComo.
        VectorP<TElementoGPS> all(1, 1, false);
        all.Anyade(list);
        return TGestorGPXvarno().Guarda(file, all, error);
    }
    static bool SaveVectors(const TStringNomFitx& file, int size, DString& error) {
        TMapa map;
        TProyeccion utm;
        const TRectCoord sheet(Place(2, 41), Place(2.2, 41.1));
        if (!utm.Set_Proyeccion("UTM 31N")) return false;
        TMapaVectorial* vectors = map.Crea_Mapa_Vectorial("town.mpv", error, &sheet, &utm);
        // Each road lies 0.0001 degrees north of the one before. With kLarge the last is at
        // 41.0999, just within the sheet that ends at 41.1.
        for (int i = 0; i < size; i++) {
            auto& road = vectors->features.NewFeature();
            road.tipo = POLIL__LINEA;
            for (const double east : {0.0, 0.1}) road.AddVertex(Place(2 + east, 41 + i * 1e-4));
        }
        vectors->Crea_Rects(nullptr);
        return SaveElement(map, file, error);
    }
    static bool SaveLayers(const TStringNomFitx& file, int size, DString& error) {
        TCapasPolilineasMain layers;
        for (int i = 0; i < size; i++)
            layers.Anyade("Roads", true, 0, &TColoresIG::Black, &TColoresIG::Black, 1, i);
        return SaveElement(layers, file, error);
    }
    static void Paint(TDibIG& picture, int size) {
        picture.Crea(size, -200, 24, 321);
        // The colours depend on x and y alone, so two pictures of one size are equal, which the
        // comparison of bytes needs.
        for (int y = 0; y < 200; y++)
            for (int x = 0; x < size; x++) picture.SetPixel(x, y, TColorIG(x * 37 % 256, y, x * y % 256), -1);
    }
    static bool SavePicture(const TStringNomFitx& file, int size, DString& error) {
        TDibIGformat picture;
        Paint(picture, size);
        return picture.Guarda(file, error);
    }
    // An image of its own in the temporary folder, placed on the ground.
    bool SaveMap(const TStringNomFitx& file, int size, DString& error) const {
        // Image and calibration are made once for each size and then found again. Once Saved has
        // run for a size, a later call, on a full disk or in a process that gets killed, has only
        // the map itself left to write.
        const std::string image = (raiz / ("scan" + std::to_string(size))).string();
        if (!std::filesystem::exists(image + ".bmp") && !SavePicture((image + ".bmp").c_str(), size, error))
            return false;
        // Two opposite corners fix the scale: the width covers 6000 m and the 200 rows cover 2000
        // m. At a size of 300 a pixel is 20 m wide and 10 m high.
        if (!std::filesystem::exists(image + ".imp"))
            PutFile(
                image + ".imp",
                "VarnoGPS MAP "
                "File\r\n<Header>\r\nVersion=2\r\nProjection=0,UTM,31,\r\nCoordinates=0\r\nDatum=WGS 84\r\n"
                "</Header>\r\n<Map>\r\nBitmapWidth=" +
                    std::to_string(size) + "\r\nBitmapHeight=200\r\nBitmap=" + image +
                    ".bmp\r\n</Map>\r\n<Calibration>\r\nP0=0,0,31T,400000,4600000\r\nP1=" +
                    std::to_string(size) + ",200,31T,406000,4598000\r\n</Calibration>\r\n");
        TMapa map;
        return map.Lee((image + ".imp").c_str(), error, nullptr) &&
               map.LeeImagen(true, error, nullptr, nullptr) && SaveElement(map, file, error);
    }
    bool SaveHeights(const TStringNomFitx& file, int size, DString& error) const {
        const Path header = raiz / ("heights" + std::to_string(size) + ".hdr");
        // The header stands for all three files in this check, so it has to be written last, after
        // the heights and the projection.
        if (!std::filesystem::exists(header)) {
            std::string heights;
            for (int i = 0; i < size * 40; i++) (heights += char(i * i % 251)) += char(i % 7);
            // replace_extension changes the path it is called on, so it works on a copy and header
            // keeps its name.
            PutFile(Path(header).replace_extension("bil"), heights);
            PutFile(
                Path(header).replace_extension("prj"),
                "GEOGCS[\"GCS_WGS_1984\",DATUM[\"D_WGS_1984\",SPHEROID[\"WGS_1984\",6378137,298.257223563]],"
                "PRIMEM[\"Greenwich\",0],UNIT[\"Degree\",0.017453292519943295]]");
            PutFile(header, "BYTEORDER I\nLAYOUT BIL\nNROWS 40\nNCOLS " + std::to_string(size) +
                                "\nNBANDS 1\nNBITS 16\nPIXELTYPE SIGNEDINT\nULXMAP 2\nULYMAP 41\nXDIM "
                                "0.001\nYDIM 0.001\nNODATA -9999\n");
        }
        Tdem grid;
        return grid.LeeEx(header.c_str(), error, nullptr, false, "/nofilter") &&
               SaveElement(grid, file, error);
    }

    // The names are unique, as Saved puts them side by side in one folder; where kinds share an
    // extension the stem differs, as in track.gpx and route.gpx. Facts knows photo.jpg by its full
    // name. A line added here is taken up by the tests that kill the writer, fill the disk and
    // change the language.
    const std::vector<Saver> table = {
        {"a.trk", SaveTrack},
        {"a.igc", SaveTrack},
        {"a.btrk", SaveTrack},
        {"a.plt", SaveTrack},
        {"track.gpx", SaveTrack},
        {"a.log", SaveTrack},
        {"track.kml", SaveTrack},
        {"track.kmz", SaveTrack},
        {"a.tcx", SaveTrack},
        {"a.nmea", SaveTrack},
        {"a.json", SaveTrack},
        {"a.border", SaveTrack},
        {"a.fit", SaveTrack, "Error writing"},
        {"a.csv",
         [](const TStringNomFitx& file, int size, DString& error) {
             const std::unique_ptr<TVolGPS> track(NewTrack("a.trk", size));
             TCampos fields;
             for (const TEnumCampo field : {CAMPO_PointCoordinates, CAMPO_Speed, CAMPO_DistanceFromStart})
                 fields.Anyade(field);
             // Guarda_Elemento_CSV has no argument for the error, so its text is caught from the
             // message box and answered with OK.
             ElemsIO.SetCallbackMessageBox(
                 [&](const char* text, const char*, int) { return error = text, ANSWER_Ok; });
             return ElemsIO.Guarda_Elemento_CSV(file, *track, fields);
         }},
        {"a.wpt", SaveWaypoints<TBalizas>},
        {"a.bwpt", SaveWaypoints<TBalizas>},
        {"waypoints.gpx", SaveWaypoints<TBalizas>},
        {"a.upt", SaveWaypoints<TBalizas>},
        {"a.rte", SaveWaypoints<TRuta>},
        {"route.gpx", SaveWaypoints<TRuta>},
        {"set.gpx", SaveSet},
        {"set.kmz", SaveSet},
        {"a.mpv", SaveVectors},
        {"a.mpvf", SaveVectors},
        {"a.shp", SaveVectors, "Error writing"},
        {"a.bmp", SavePicture},
        {"a.png", SavePicture},
        {"a.jpg", SavePicture},
        {"a.tif", SavePicture, "Write error"},
        {"a.vbmp", SavePicture},
        {"a.rmap", [this](const auto& file, int size, DString& error) { return SaveMap(file, size, error); }},
        {"a.imp", [this](const auto& file, int size, DString& error) { return SaveMap(file, size, error); }},
        {"a.map", [this](const auto& file, int size, DString& error) { return SaveMap(file, size, error); }},
        {"a.tfw", [this](const auto& file, int size, DString& error) { return SaveMap(file, size, error); }},
        {"a.vdem",
         [this](const auto& file, int size, DString& error) { return SaveHeights(file, size, error); }},
        {"a.hdr",
         [this](const auto& file, int size, DString& error) { return SaveHeights(file, size, error); }},
        {"a.txt",
         [this](const auto& file, int size, DString& error) { return SaveHeights(file, size, error); }},
        {"a.cjt",
         [this](const TStringNomFitx& file, int size, DString& error) {
             // The workspace grows by naming the same track again and again, so only one track
             // file is needed for it.
             TPerfil workspace;
             for (int i = 0; i < size; i++)
                 workspace.tracks.emplace_back().name = (raiz / "member.trk").c_str();
             return workspace.GravateComo(file, error);
         }},
        {"a.gwpt",
         [](const TStringNomFitx& file, int size, DString& error) {
             TListaGeoCodes list;
             for (int i = 0; i < size; i++) list.entries[list.entries.Anyade(new TGeoCode)].name = "Home";
             return SaveElement(list, file, error);
         }},
        {"a.vlay", SaveLayers},
        {"a.vlayb", SaveLayers},
        {"a.pol",
         [](const TStringNomFitx& file, int size, DString& error) {
             TPolar polar;
             for (int i = 0; i < size; i++) polar.points.push_back({float(i), -1});
             return SaveElement(polar, file, error);
         }},
        {"a.dbf",
         [](const TStringNomFitx& file, int size, DString& error) {
             TBalizas list;
             Fill(list, size);
             VectorP<TElementoGPS> elements(10, 10, false);
             for (TBaliza& waypoint : list) elements.Anyade(waypoint);
             TCampos fields;
             fields.Anyade(CAMPO_WaypointName);
             fields.Anyade(CAMPO_ProximityRadius)->etiqueta = "RADIUS";
             return TShapesDBFParser().Crea(file, fields, elements, error, nullptr);
         }},
        {"photo.jpg",
         [this](const TStringNomFitx& file, int size, DString& error) {
             // The source photo is made once for each size. SaveCopy takes it from there and
             // writes the picture with its position under the new name.
             const TStringNomFitx photo = (raiz / ("photo" + std::to_string(size) + ".jpg")).c_str();
             TJpegExif tags;
             if (!std::filesystem::exists(photo.c_str()) && !SavePicture(photo, size, error)) return false;
             return tags.Abre(photo, error) && tags.GuardaCoordinates(Place(2, 41)) &&
                    tags.SaveCopy(photo, file, error);
         }},
        {"gps.ini",
         [](const TStringNomFitx& file, int size, DString&) {
             {
                 // No call here saves, so the inner block has to end, and text and settings with
                 // it, before the file is measured. No error text is set either: success means a
                 // file longer than the value of size letters, and the reason in the table is
                 // empty, which matches anything.
                 TConfiguracion settings(file);
                 TstringConfig text(true, "Section", "Key", settings, "");
                 settings.Init();
                 text = std::string(size_t(size), 'x').c_str();
             }
             return Lee(file.c_str()).size() > size_t(size);
         },
         ""},
        {"a.hipcolrs",
         [](const TStringNomFitx& file, int size, DString& error) {
             TColorVariableHipsometrico colours;
             for (int i = 0; i < size; i++) colours.degradado.Anyade(new TColorDeg);
             return colours.GuardaBin(file, error);
         }},
        {"a.zip",
         [](const TStringNomFitx& file, int size, DString& error) {
             TZipWrite zip;
             std::string bytes;
             // The remainder is squared and not i itself. That gives at most 250 * 250 = 62500,
             // while i * i would overflow an int within the 50000 bytes of kLarge.
             for (int i = 0; i < size * 50; i++) bytes += char(i % 251 * (i % 251) % 251);
             // The chain stops at the first step that fails. The archive isn't finished before
             // CloseCreate, so its result counts as well.
             return zip.Create(file, error) && zip.AddFile("a", bytes.data(), int(bytes.size()), error) &&
                    zip.CloseCreate(&error);
         }},
    };

    std::string Saved(const Saver& saver, int size) {
        // Only the path differs from the file in `folder`, not the name, so a format that writes
        // its own file name into the file still gives equal bytes.
        const Path file = raiz / "whole" / std::to_string(size) / saver.name;
        std::filesystem::create_directories(file.parent_path());
        error = "";
        EXPECT_TRUE(saver.save(file.c_str(), size, error)) << error.c_str();
        return Facts(file);
    }
    // Its bytes. The time of saving stands in some files: what these hold.
    static std::string Facts(const Path& file) {
        if (file.filename() == "photo.jpg") {  // the picture behind the tags
            const std::string bytes = Lee(file);
            // FF DB is the JPEG marker of the quantisation tables. From there on the picture is
            // compared byte for byte; what stands before it counts only through the size of the
            // file.
            const size_t tables = bytes.find("\xFF\xDB");
            return std::to_string(bytes.size()) + (tables == bytes.npos ? "" : bytes.substr(tables));
        }
        // GPX, KML and KMZ aren't compared by their bytes but read back; the start .km covers the
        // last two.
        if (!TStringNomFitx(file.c_str()).es_extension("gpx") &&
            !file.extension().string().starts_with(".km"))
            return Lee(file);
        VectorP<TElementoGPS> elements(1, 1, true);
        DString facts;
        // The reader's error text goes into facts too, so a file that can't be read doesn't pass
        // for a whole one. What it did read is described by type and extent, and these have to
        // differ between the two sizes, which the first test asserts.
        TGestorGPXvarno().Lee(file.c_str(), file.c_str(), elements, facts, nullptr);
        for (TElementoGPS& e : elements) {
            TRectCoord extents;
            double west, south, east, north;
            e.Incre_Extremos(extents), extents.Exporta_LatLon84(west, south, east, north);
            facts << e.Tipo() << " " << west << " " << south << " " << east << " " << north << "\n";
        }
        return facts.c_str();
    }
};

TEST_F(Savers, KilledAtAnyMomentLeaveAWholeFileOrNone) {
    constexpr int kRounds = 12;
    for (const Saver& saver : table) {
        SCOPED_TRACE(saver.name);
        const std::string small = Saved(saver, kSmall), large = Saved(saver, kLarge);
        // If the two were equal, the check after a kill couldn't tell the old content from the
        // new.
        ASSERT_NE(small, large);
        const Path file = folder / saver.name;
        int turn = 0;
        const auto write = [&] {
            DString reason;
            // The turns go: removed and large, small over it, large over that, removed and small,
            // large over it, small over that. So both sizes are written where nothing is as well
            // as over the other one.
            if (turn % 3 == 0) std::filesystem::remove(file);
            // _exit leaves at once, without destructors or exit handlers. It would end the whole
            // test program, so this lambda belongs in a process of its own.
            if (!saver.save(file.c_str(), turn++ % 2 ? kSmall : kLarge, reason)) _exit(1);
        };
        KillWriterAtRandom(kRounds, write, [&] {
            // No file is a right outcome too, for the writer removes it every third turn and may
            // be killed before the new one is there.
            if (!std::filesystem::exists(file)) return;
            const std::string found = Facts(file);
            EXPECT_TRUE(found == small || found == large)
                << found.size() << " of " << small.size() << " or " << large.size();
        });
    }
}

TEST_F(Savers, KeepTheOldFileOnAFullDiskAndSayWhy) {
    for (const Saver& saver : table) {
        SCOPED_TRACE(saver.name);
        // Also makes the source images and heights that some savers need, which have to exist
        // before the disk is full.
        Saved(saver, kSmall);
        // Half of what the whole file takes, so that writing can begin and then runs out of space.
        const auto room = file_size(raiz / "whole" / std::to_string(kSmall) / saver.name) / 2;
        const Path file = folder / saver.name;
        // First nothing is there and nothing may appear. Then an old file is there and must keep
        // its content.
        for (const bool isNew : {true, false}) {
            if (!isNew) PutFile(file, "old");
            error = "";
            {
                // The block ends the full disk before the result is looked at and the next file is
                // written.
                const FullDisk full(room);
                EXPECT_FALSE(saver.save(file.c_str(), kSmall, error));
            }
            EXPECT_THAT(error.c_str(), testing::HasSubstr(saver.reason));
            EXPECT_EQ(std::filesystem::exists(file), !isNew);
            EXPECT_EQ(Lee(file), isNew ? "" : "old");
        }
        // With the file itself removed, the folder must be empty: temporary files or companions
        // with the same stem would show here. The path in the message is only read when the check
        // fails, so the iterator isn't dereferenced on an empty folder.
        std::filesystem::remove(file);
        EXPECT_TRUE(std::filesystem::is_empty(folder)) << std::filesystem::directory_iterator(folder)->path();
        // Emptied after a failed check as well, so that the leftovers of one saver aren't counted
        // against the next.
        std::filesystem::remove_all(folder), std::filesystem::create_directories(folder);
    }
}

TEST_F(Savers, WriteTheSameInEveryLanguage) {
    constexpr int kEnglish = 0, kSpanish = 1;
    // Made before the language is changed, so its end mark has to be recognised in a language that
    // it wasn't made in.
    const std::unique_ptr<TVolGPS> opened(NewTrack("opened.trk"));
    for (const Saver& saver : table) {
        const std::string english = Saved(saver, kSmall);
        // The language is set for the whole program. The checks up to the change back are EXPECTs,
        // so a failed one doesn't leave Spanish to the savers and tests that follow.
        TIdiomaDef::Cambia_Idioma(kSpanish);
        EXPECT_TRUE(IsEndMark(opened->puntos[0]));  // else its flag would be saved as a waypoint
        EXPECT_TRUE(Saved(saver, kSmall) == english) << saver.name;  // a decimal comma would end a value
        TIdiomaDef::Cambia_Idioma(kEnglish);
    }
}

// Of these files the program reads only a part.
TEST_F(Savers, AskForAnotherNameBeforeAFileGetsPoorer) {
    for (const std::string name : {"a.fit", "a.tcx", "a.kml", "a.kmz"}) {
        SCOPED_TRACE(name);
        const TStringNomFitx file = (folder / name).c_str();
        ASSERT_TRUE(SaveTrack(file, kSmall, error));
        const std::string bytes = Lee(folder / name);
        auto* track = dynamic_cast<TVolGPS*>(
            document->Abre_Archivo_pr(TipoExtension(file), file, nullptr, error, nullptr));
        ASSERT_TRUE(track) << error.c_str();
        track->piloto = track->comentarios = "me";
        track->TeModifique();

        // Told at once; the same name again is told once more; the third is another one.
        const std::string kind = name.substr(2);
        const Path own = folder / ("from " + kind + ".trk"), other = folder / (kind + " export.kml");
        // Taken from the back: the first dialog gets the file's own name, the second gets own. So
        // the first message comes before any dialog, the next two follow from choosing the old
        // name, and the answer No to the last one brings the second dialog.
        std::vector<std::string> chosen = {own.string(), file.c_str()};
        FileDialog::Answer = [&](FileDialog& dialog) {
            if (chosen.empty()) return false;
            dialog.names.Anyade(TStringNomFitx(chosen.back().c_str()));
            chosen.pop_back();
            return true;
        };
        messages.clear();
        // Agrees to everything but saving all the same. The old file therefore keeps its bytes,
        // and the track goes to the .trk file.
        ElemsIO.SetCallbackMessageBox([this](const char* text, const char*, int) {
            messages.push_back(text);
            return strstr(text, "all the same?") ? ANSWER_No : ANSWER_Yes;
        });
        EXPECT_TRUE(ElemsIO.Guarda_Elemento(*track));
        EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("can't hold all of this"),
                                                   testing::HasSubstr("Replace it?"),
                                                   testing::HasSubstr("Save it all the same?")));
        EXPECT_TRUE(chosen.empty());
        EXPECT_EQ(Lee(folder / name), bytes);
        EXPECT_EQ(track->nombre, own.c_str());
        EXPECT_FALSE(track->Modificado());

        // An export is an export.
        track->TeModifique();
        chosen = {other.string()};
        messages.clear();
        // The KML file is written without a question. The track keeps its .trk name and still
        // counts as changed, as that file doesn't have the changes.
        EXPECT_TRUE(ElemsIO.Guarda_Elemento_Como(*track));
        EXPECT_THAT(messages, testing::ElementsAre());
        EXPECT_EQ(track->nombre, own.c_str());
        EXPECT_TRUE(track->Modificado());
        // Takes the track out of the document, so that the track of the next format is again at
        // index 0.
        document->Tracks().list.Elimina(0);
    }
    // The answer is static and refers to locals of this test, so it mustn't outlast them.
    FileDialog::Answer = nullptr;
}

// What follows the damage may be sound, and can be rescued by other means.
TEST_F(Savers, ProposeAnotherNameForWhatWasReadOfADamagedFile) {
    // The second point can't be read: a comma in the latitude, letters for the longitude and an
    // element that isn't closed. The point before it can.
    const std::string point = "<wpt lat='41' lon='2'/>", track = "<trk><trkseg><trkpt lat='41' lon='2'/>",
                      bad = "<trkpt lat='41,1' lon='xx'><ele>", rest = "</trkseg></trk></gpx>";
    // A track alone, a file with several elements, and a text file whose second line is broken.
    // What could be read of them is opened, the rest is known to be there.
    const std::pair<const char*, std::string> files[] = {
        {"walk.gpx", "<gpx>" + track + bad + rest},
        {"both.gpx", "<gpx>" + point + "<rte><rtept lat='3' lon='2'/></rte>" + track + bad + rest},
        {"huts.wpt", "W  A A 45ºN 6ºE 01-JAN-70 00:00:00 -9999 \r\nW  broken\r\n"}};
    for (const auto& [name, bytes] : files) {
        SCOPED_TRACE(name);
        PutFile(folder / name, bytes);
        TElementoGPS* const e = document->Abre_Archivo_pr(TipoExtension(name), (folder / name).c_str(),
                                                          nullptr, error = "", nullptr);
        ASSERT_TRUE(e) << error.c_str();
        document->Renombra_Elemento(e, DString("my ") << name);  // sets keep theirs
        // Read after the renaming, as the file may have a new name by then, and the checks below
        // have to look there.
        const TStringNomFitx file = e->nombre;
        e->TeModifique();
        // Automatic saving must leave a damaged file alone as well. The comparison of the bytes
        // further down covers this together with the refused save.
        e->bits.autoguardar = true;
        document->Guarda_Elementos_autoguardar();
        e->bits.autoguardar = false;

        // Who insists on the same name is told what that costs.
        std::vector<std::string> proposed;
        // The first dialog is answered with the file's own name and the second is cancelled, so
        // the save as a whole returns false. Both times the same free name must be proposed, made
        // from the present one with -2 behind the stem.
        FileDialog::Answer = [&](FileDialog& dialog) {
            proposed.push_back(dialog.name.c_str());
            if (proposed.size() < 2) dialog.names.Anyade(file);
            return proposed.size() < 2;
        };
        messages.clear();
        ElemsIO.SetCallbackMessageBox([this](const char* text, const char*, int) {
            messages.push_back(text);
            return strstr(text, "all the same?") ? ANSWER_No : ANSWER_Yes;
        });
        EXPECT_FALSE(ElemsIO.Guarda_Elemento(*e));
        const auto tellsOfRest = testing::HasSubstr("parts of the file that this program doesn't read");
        EXPECT_THAT(messages,
                    testing::ElementsAre(tellsOfRest, testing::HasSubstr("Replace it?"), tellsOfRest));
        const std::string free = std::string(file.nom_fitx_sinext()) + "-2." + file.extension().c_str();
        EXPECT_THAT(proposed, testing::ElementsAre(free, free));
        // Null for what isn't a track, and then there is nothing more to try. For the track, this
        // other way of saving has to report success and leave the bytes alone too.
        auto* const recorded = dynamic_cast<TVolGPS*>(e);
        EXPECT_TRUE(!recorded || recorded->GravateAppendReduciendo(error, 100)) << error.c_str();
        EXPECT_EQ(Lee(file.c_str()), bytes);
        e->TeGuarde();
    }
    FileDialog::Answer = nullptr;
}

// It isn't an export, as there the old file doesn't get the changes.
TEST_F(Savers, GoOnUnderANewNameOfTheSameKind) {
    const std::string place =
        "<Placemark><name>Mill</name><Point><coordinates>7,45</coordinates></Point></Placemark>";
    const std::string way =
        "<Placemark><LineString><coordinates>7,45 7,46</coordinates></LineString></Placemark>";
    // A place alone, a way alone and both together, so that the change of name is tried on
    // different kinds of element.
    for (const std::string& content : {place, way, place + way}) {
        SCOPED_TRACE(content);
        const TStringNomFitx old = (folder / "old.kml").c_str(), fresh = (folder / "new.kml").c_str();
        PutFile(old.c_str(), "<kml><Document>" + content + "</Document></kml>");
        TElementoGPS* const e = document->Abrir_Perfil_xml(old, error, nullptr);
        ASSERT_TRUE(e) << error.c_str();
        FileDialog::Answer = [&](FileDialog& dialog) { return dialog.names.Anyade(fresh), true; };
        messages.clear();
        for (int time : {1, 2}) {  // then it has written the file itself, and asks no more
            e->TeModifique();
            EXPECT_TRUE(ElemsIO.Guarda_Elemento(*e)) << time;
            // messages isn't cleared between the two saves, so one entry after the second save
            // proves that nothing was asked again.
            EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("can't hold all of this"))) << time;
            EXPECT_EQ(e->nombre, fresh) << time;
            EXPECT_FALSE(e->Modificado()) << time;
        }
        // Otherwise the next content would find this file in place of a free name, and a question
        // about replacing it could join the expected message.
        std::filesystem::remove(fresh.c_str());
    }
    FileDialog::Answer = nullptr;
}

// The next day, too, nothing stands in it that the program doesn't know.
TEST_F(Savers, GoOnInAKmlFileOfTheirOwn) {
    const TStringNomFitx file = (folder / "own.kml").c_str();
    ASSERT_TRUE(SaveTrack(file, kSmall, error));
    auto& track = dynamic_cast<TVolGPS&>(
        *document->Abre_Archivo_pr(TipoExtension(file), file, nullptr, error, nullptr));
    messages.clear();
    // Only the comment is set, which KML keeps. In AskForAnotherNameBeforeAFileGetsPoorer the
    // pilot is set as well, and there the same kind of file leads to a question.
    track.comentarios = "mine";
    track.TeModifique();
    EXPECT_TRUE(ElemsIO.Guarda_Elemento(track));
    EXPECT_THAT(messages, testing::ElementsAre());
    EXPECT_THAT(Lee(folder / "own.kml"), testing::HasSubstr("mine"));
}

TEST_F(Savers, LoseNothingWhenAFileIsRenamed) {
    ASSERT_TRUE(SaveTrack((folder / "a.trk").c_str(), kSmall, error));
    auto& track = dynamic_cast<TVolGPS&>(
        *document->Abre_Archivo_pr(OBJ_Track, (folder / "a.trk").c_str(), nullptr, error, nullptr));
    // Another extension is another format: a KML file is written beside the old one, and the track
    // stays with a.trk.
    EXPECT_TRUE(document->Renombra_Elemento(&track, "a.kml"));
    EXPECT_TRUE(std::filesystem::exists(folder / "a.trk") && std::filesystem::exists(folder / "a.kml"));
    EXPECT_EQ(track.nombre, (folder / "a.trk").c_str());

    // Someone else changes the file while the track is open. The renaming must carry these bytes
    // to b.trk and not write the track over them, and what is known about the file must go along,
    // so that the change is still noticed under the new name.
    PutFile(folder / "a.trk", "another's work");
    EXPECT_TRUE(document->Renombra_Elemento(&track, "b"));
    EXPECT_EQ(Lee(folder / "b.trk"), "another's work");
    EXPECT_TRUE(FileStamps::ChangedElsewhere(track.nombre));

    // In place of another open one, which is in no file then.
    ASSERT_TRUE(SaveTrack((folder / "c.trk").c_str(), kSmall, error));
    TElementoGPS* const other =
        document->Abre_Archivo_pr(OBJ_Track, (folder / "c.trk").c_str(), nullptr, error, nullptr);
    ElemsIO.SetCallbackMessageBox([](const char*, const char*, int) { return ANSWER_Yes; });
    // The answer Yes lets the track take the place of c.trk. The other one thereby loses its file,
    // so it counts as changed and gets the next free name, c-2.trk.
    EXPECT_TRUE(document->Renombra_Elemento(&track, "c"));
    EXPECT_TRUE(other->Modificado());
    EXPECT_EQ(other->nombre, (folder / "c-2.trk").c_str());  // though it may save itself

    TVolGPS part;  // exported, and never open
    part.Asigna_Vuelo(track);
    // The same without a renaming: a copy is written over the file of track, which then has none.
    // It is called c-3.trk, as c-2.trk is already the name of the other one.
    EXPECT_TRUE(ElemsIO.Guarda_Elemento_Directo((folder / "c.trk").c_str(), part));
    EXPECT_TRUE(track.Modificado());
    EXPECT_EQ(track.nombre, (folder / "c-3.trk").c_str());

    const TStringNomFitx whole = (folder / "whole.gpx").c_str();
    PutFile(folder / "whole.gpx", R"(<gpx><wpt lat="45" lon="7"/><trk><name>Up</name><trkseg>
<trkpt lat="41" lon="2"/><trkpt lat="41.1" lon="2"/></trkseg></trk></gpx>)");
    TElementoGPS& set = *document->Abrir_Perfil_xml(whole, error, nullptr);
    for (int time : {1, 2}) {  // its own part in its place, which bears that name from then on
        EXPECT_TRUE(ElemsIO.Guarda_Elemento_Directo(whole, *set.ElemN(0)));
        EXPECT_TRUE(set.Modificado()) << time;
        EXPECT_EQ(set.nombre, (folder / "whole-2.gpx").c_str()) << time;
        // Writes the whole set back over its part, which clears its mark, so the second pass
        // begins with a set that has its file again.
        EXPECT_TRUE(ElemsIO.Guarda_Elemento_Directo(whole, set));
        EXPECT_FALSE(set.Modificado()) << time;
    }
}

// As mail programs leave what they open.
TEST_F(Savers, AskForAnotherNameWhenAFileIsReadOnly) {
    const TStringNomFitx mailed = (folder / "mailed.gpx").c_str(), own = (folder / "own.gpx").c_str();
    ASSERT_TRUE(SaveTrack(mailed, kSmall, error));
    // Readable but not writable, so the save has to turn to the dialog although the format itself
    // would lose nothing.
    std::filesystem::permissions(mailed.c_str(), std::filesystem::perms::owner_read);
    auto& track =
        dynamic_cast<TVolGPS&>(*document->Abre_Archivo_pr(OBJ_Track, mailed, nullptr, error, nullptr));
    track.comentarios = "mine";
    track.TeModifique();
    DString proposed;
    // Notes the folder that the dialog proposes, and answers with a writable name.
    FileDialog::Answer = [&](FileDialog& dialog) {
        return proposed = dialog.folder, dialog.names.Anyade(own), true;
    };
    EXPECT_TRUE(ElemsIO.Guarda_Elemento(track));
    FileDialog::Answer = nullptr;
    EXPECT_EQ(track.nombre, own);
    EXPECT_THAT(proposed.c_str(), testing::Not(testing::StartsWith(folder.string())));  // which is temporary
    EXPECT_THAT(Lee(own.c_str()), testing::HasSubstr("mine"));
}

TEST_F(Savers, WriteAPlaceOnceThatATrackHasFromTheListBesideIt) {
    TBalizas list;
    TBaliza& cafe = AddWaypoint(list, "Cafe", 2.001, 41.01);
    cafe.SetSubString(TBaliza::Description, "Cakes");
    const std::unique_ptr<TVolGPS> track(NewTrack("a.trk", kSmall));
    TParamsInsertaHijo where;
    // The track keeps what is inserted, so it gets a copy and cafe stays in the list. Both
    // elements that are saved below then have an equal place.
    ASSERT_TRUE(track->Inserta_Hijo(*new TBaliza(cafe), where, error));
    VectorP<TElementoGPS> both(2, 2, false);
    both.Anyade(list), both.Anyade(*track);
    const TStringNomFitx file = (folder / "weekend.gpx").c_str();
    ASSERT_TRUE(TGestorGPXvarno().Guarda(file, both, error));
    const std::string text = Lee(file.c_str());
    // The first and the last find are at the same position, so the name isn't written twice.
    EXPECT_EQ(text.find("<name>Cafe"), text.rfind("<name>Cafe"));

    // What is written on the track's own is kept.
    for (const TPuntVol& point : track->puntos)
        if (point.Baliza()) point.Baliza()->SetSubString(TBaliza::Description, "Closed on Mondays");
    ASSERT_TRUE(TGestorGPXvarno().Guarda(file, both, error));
    EXPECT_THAT(Lee(file.c_str()),
                testing::AllOf(testing::HasSubstr("Cakes"), testing::HasSubstr("Mondays")));
}

TEST_F(Savers, RenamingSavesNothingElse) {
    const auto open = [&](const char* name) -> TVolGPS& {
        const TStringNomFitx file = (folder / name).c_str();
        return dynamic_cast<TVolGPS&>(
            *document->Abre_Archivo_pr(TipoExtension(file), file, nullptr, error, nullptr));
    };
    // Gives the text of the first name element, from behind the 6 characters of its tag up to the
    // next bracket.
    const auto nameIn = [&](const char* file) {
        const std::string text = Lee(folder / file);
        const size_t from = text.find("<name>") + 6;
        return text.substr(from, text.find('<', from) - from);
    };
    ASSERT_TRUE(SaveTrack((folder / "day 8.gpx").c_str(), kSmall, error));
    TVolGPS* track = &open("day 8.gpx");
    // The title in the file goes along as long as it is just the file's name: day 8 becomes day 9
    // and then inn.
    for (const std::string name : {"day 9", "inn"}) {
        EXPECT_TRUE(document->Renombra_Elemento(track, (name + ".gpx").c_str()));
        EXPECT_EQ(nameIn((name + ".gpx").c_str()), name);  // which was its file's
    }

    const std::string whole = Lee(folder / "inn.gpx");
    // Changes the track by 150 points without saving it. The renaming must not save this on the
    // way: pass.gpx has the bytes of inn.gpx, old title included, and the track still counts as
    // changed. The title follows with the next save.
    track->Elimina_Inicio(kSmall / 2);
    track->TeModifique();
    EXPECT_TRUE(document->Renombra_Elemento(track, "pass.gpx"));
    EXPECT_EQ(Lee(folder / "pass.gpx"), whole);
    EXPECT_TRUE(track->Modificado());
    EXPECT_TRUE(ElemsIO.Guarda_Elemento(*track));
    EXPECT_EQ(nameIn("pass.gpx"), "pass");

    // A copy under another name mustn't pass its name on to the track as a title.
    EXPECT_TRUE(track->GravateComo((folder / "copy.kml").c_str(), error, nullptr, nullptr));
    EXPECT_EQ(TitleOrGpxName(*track), "pass");
    // A title that isn't the file's name must outlast a renaming. The track is taken out of the
    // document and read again first, so that only what the file says can count.
    track->nombre_corto = "Over the pass";
    track->TeModifique();
    EXPECT_TRUE(ElemsIO.Guarda_Elemento(*track));
    document->Tracks().list.Elimina(0);
    EXPECT_TRUE(document->Renombra_Elemento(&open("pass.gpx"), "inn"));
    EXPECT_EQ(nameIn("inn.gpx"), "Over the pass");
}

TEST_F(Savers, ABreakKeepsTheColourOfItsTrack) {
    const std::unique_ptr<TVolGPS> track(NewTrack("a.trk", kSmall));
    track->color = TColoresIG::Black;
    // Three breaks, of which only the one at 200 is given a colour. After reading, the section at
    // 100 must have none of its own, while the one at 250 is yellow too: a section's colour holds
    // on past a later break.
    for (const int start : {100, 200, 250}) track->puntos[start].Estado.joined = false;
    track->puntos[200].CreateSectionData().Color = TColoresIG::Yellow;
    const TStringNomFitx file = (folder / "a.gpx").c_str();
    ASSERT_TRUE(SaveElement(*track, file, error));
    // The second pass reads what the first one had read and saved again, so a colour that only
    // creeps in on the way back would show too.
    for (int time : {1, 2}) {
        TVolGPS read;
        ASSERT_TRUE(read.LeeEx(file, error, nullptr, false, nullptr)) << time;
        EXPECT_EQ(read.color, TColoresIG::Black) << time;
        EXPECT_EQ(read.puntos[100].DatosTramo()->Color, kNoColour) << time;
        for (const int start : {200, 250})
            EXPECT_EQ(read.puntos[start].DatosTramo()->Color, TColoresIG::Yellow) << time;
        ASSERT_TRUE(SaveElement(read, file, error));
    }
}

TEST_F(Savers, AskOnlyOnceAboutWhatMayBeLost) {
    ASSERT_TRUE(SaveTrack((folder / "a.trk").c_str(), kSmall, error));
    auto& track = dynamic_cast<TVolGPS&>(
        *document->Abre_Archivo_pr(OBJ_Track, (folder / "a.trk").c_str(), nullptr, error, nullptr));
    // A point with a heart rate and no position. GPX loses the point and PLT loses heart rates,
    // which is what the questions below are about.
    TPuntVol& indoors = track.puntos.Anyade();
    indoors.Set_Coord_PorDefecto();
    indoors.SetHRMPulso(100);
    const Path gpx = folder / "a.gpx";
    FileDialog::Answer = [&](FileDialog& dialog) {
        return dialog.names.Anyade(TStringNomFitx(gpx.c_str())), true;
    };
    messages.clear();
    EXPECT_TRUE(ElemsIO.Guarda_Elemento_Como(track));
    EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("lose: points without a position")));
    track.comentarios = "saved again";
    track.TeModifique();
    // The loss was accepted when the track went to a.gpx, so saving it there again asks nothing
    // and the count stays at 1.
    EXPECT_TRUE(ElemsIO.Guarda_Elemento(track));
    EXPECT_EQ(messages.size(), 1u);
    EXPECT_THAT(Lee(gpx), testing::HasSubstr("saved again"));
    FileDialog::Answer = nullptr;

    TVolGPS other;
    other.Asigna_Vuelo(track);
    TElementoGPSMultipleProps both;  // saved together, each in a file of its own
    both.elems.Anyade(&track);
    both.elems.Anyade(&other);
    // Both tracks lose the same things, yet there is one question for the two. The first text ends
    // with the carriage return behind the list, so nothing else may be named there; behind the
    // heart rates more may follow.
    const std::pair<const char*, const char*> files[] = {
        {"all.gpx", "lose: points without a position.\r"}, {"all.plt", "lose: heart rates"}, {"all.kml", ""}};
    for (const auto& [name, asked] : files) {
        messages.clear();
        AskAboutLosses(both, (folder / name).c_str());
        EXPECT_EQ(messages.size(), *asked ? 1u : 0u) << name;  // KML is an export
        // Each also holds for an empty list, so the KML line passes without a message.
        EXPECT_THAT(messages, testing::Each(testing::HasSubstr(asked)));
    }
}

TEST_F(Savers, TellThatFilesStayBehindWhereverTheyGo) {
    const auto asked = [&](TElementoGPS& e, const char* name) {
        messages.clear();
        AskAboutLosses(e, (folder / name).c_str());
        return messages.empty() ? std::string() : messages[0];
    };
    const auto onlyFiles = testing::HasSubstr("lose: attached files.\r");
    const std::unique_ptr<TVolGPS> track(NewTrack("a.trk", kSmall));
    // A sound inside an archive of voices brings no question. The photo attached next does for
    // KMZ, KML and TCX, but not for GPX, which names attached files.
    track->puntos[2].CreateContenedor()->Anyade_Archivo("/voices/en1.tar/arrive.mp3", "", TipoCont_Default);
    for (const char* name : {"a.kmz", "a.tcx"}) EXPECT_EQ(asked(*track, name), "") << "it isn't the user's";
    track->puntos[1].CreateContenedor()->Anyade_Archivo("/photos/hut.jpg", "", TipoCont_Default);
    for (const char* name : {"a.kmz", "a.kml", "a.tcx"}) EXPECT_THAT(asked(*track, name), onlyFiles);
    EXPECT_EQ(asked(*track, "a.gpx"), "");
    ASSERT_TRUE(track->GravateComo((folder / "a.kml").c_str(), error)) << error.c_str();
    EXPECT_THAT(Lee(folder / "a.kml"), testing::HasSubstr("<name>hut.jpg</name>"));

    // Pictures in the archive that a place shows, but not those that are only its symbols.
    for (const auto& [text, lost] : {std::pair("&lt;img src='images/my%20hut.jpg'&gt;", true),
                                     {"&lt;img src=\"http://localhost/images/my%20hut.jpg\"&gt;", false},
                                     {"Hut", false}}) {
        const std::string document = std::string("<kml><Document><Placemark><name>Hut</name><description>") +
                                     text +
                                     "</description><Point><coordinates>2,41</coordinates></Point>"
                                     "</Placemark></Document></kml>";
        const TStringNomFitx file = (folder / (lost ? "shown.kmz" : "plain.kmz")).c_str();
        TZipWrite zip;
        ASSERT_TRUE(zip.Create(file, error) &&
                    zip.AddFile("doc.kml", document.data(), int(document.size()), error) &&
                    zip.AddFile("images/my hut.jpg", "x", 1, error) && zip.CloseCreate(&error));
        TBalizas places;
        ASSERT_TRUE(places.Lee(file, error)) << error.c_str();
        const auto stay = testing::HasSubstr("inside shown.kmz aren't copied");  // nothing to choose
        // The places come from an archive. Saved under another name, even as KMZ again, they leave
        // the shown picture behind, and the message says so.
        for (const char* name : {"b.kmz", "b.gpx"})
            EXPECT_THAT(asked(places, name), lost ? testing::Matcher<std::string>(stay) : "") << text;
        // Over the archive itself the picture is named among the losses instead. An empty text
        // matches anything, so the other two cases pass here with or without a message.
        EXPECT_THAT(asked(places, places.nombre.c_str()), testing::HasSubstr(lost ? ", attached files" : ""));
    }
}

TEST_F(Savers, CutAPartOutOfAMapInEachFormatOfItsDialog) {
    const TStringNomFitx town = (folder / "town.mpv").c_str();
    ASSERT_TRUE(SaveVectors(town, kSmall, error)) << error.c_str();
    const TElementoGPS* const map = document->Abre_Archivo_pr(OBJ_Map, town, nullptr, error, nullptr);
    ASSERT_TRUE(map) << error.c_str();
    // town.mpv has to come last: it is the map's own file and is replaced by the part, while the
    // formats before it are cut with that file still whole.
    for (const char* name : {"part.mpv", "part.mpvf", "part.shp", "part.imp", "town.mpv"}) {
        const TStringNomFitx file = (folder / name).c_str();
        FileDialog::Answer = [&](FileDialog& dialog) { return dialog.names.Anyade(file), true; };
        TMapa target, part;
        // The roads reach from 2 to 2.1 east and from 41 to 41.0299 north, so the rectangle lies
        // well within them. The part is read back from its file and must be centred on 2.03 and
        // 41.015, to within 0.0001 degrees, the distance between two roads.
        EXPECT_TRUE(document->CrearSubmapaSelect(nullptr, target, {Place(2.02, 41.01), Place(2.04, 41.02)},
                                                 false, nullptr))
            << name << testing::PrintToString(messages);
        TRectCoord extent;
        ASSERT_TRUE(part.LeeTot(file, nullptr) && part.Incre_Extremos(extent)) << name;
        EXPECT_NEAR(extent.Centro().Lon(), 2.03, 1e-4) << name;
        EXPECT_NEAR(extent.Centro().Lat(), 41.015, 1e-4) << name;
    }
    EXPECT_TRUE(map->Modificado());  // only the part is in its file now
    EXPECT_EQ(map->nombre, (folder / "town-2.mpv").c_str());
    FileDialog::Answer = nullptr;
}
