/*
 * Exercises photos and photo folders end to end: they are read from real files, drawn and picked
 * on the map, edited, placed by a track, saved, and brought back after a restart. The fixture
 * writes JPEG files under docs and opens them through the view, and many checks then read the
 * saved result back with exiftool instead of trusting the program's own idea of it. An edit stays
 * in memory until a save such as Guardar_Todo, so file checks come after one. A restart is played
 * by SaveAutomaticWorkspace, KeepUnsavedChanges, Start and Carga_AutoOpen, in that order.
 */
#include "base/TMonitorProc.h"
#include "charts/photos/Geotagging.h"
#include "charts/photos/TFotoMark.h"
#include "commands/Commands.h"
#include "document/collections/TVecBalizas.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/Warning_VarnoGPS.h"
#include "tracks/TrackCache.h"
#include "view/charts/WithPhotos.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/files/UnsavedChanges.h"
#include "view/tools/Insertion.h"

namespace {

class Photos : public WithPhotos {
protected:
    // Tests call this again and again instead of keeping a reference, and count on getting the
    // folder that is already open, with its unsaved edits. After Start() it finds the folder in
    // the new session.
    TFotos& Folder() { return Show<TFotos>((docs / "trip").c_str()); }
    // The trailing space lets further exiftool options be appended directly.
    const std::string placed = "-GPSLatitude*=41.01 -GPSLongitude*=2.01 ";
};

TEST_F(Photos, ARescanKeepsWhatIsKnownAndTellsBadFilesOnce) {
    Photo("trip/a.jpg");
    Photo("trip/more/c.jpg");
    for (const char* name : {"notes.txt", "x.jpg", "y.JPG"}) Write(docs / "trip" / name, "text");
    // A link back to the parent makes an endless path, trip/more/up/more/up and so on, which a
    // scan with subfolders must not follow.
    std::filesystem::create_directory_symlink(docs / "trip", docs / "trip/more/up");
    int warnings = 0;
    // The handler is global, so the old one is kept and put back right after the scan; the lambda
    // refers to a local counter.
    const auto receiver =
        std::exchange(CallbackWarningsVarnoGPS.Func, [&](int, const char*, int) { warnings++; });
    TFotos folder;
    EXPECT_TRUE(folder.Lee((docs / "trip/").c_str(), error));
    CallbackWarningsVarnoGPS.Func = receiver;
    // notes.txt is left out by its extension, while x.jpg and y.JPG are listed although they hold
    // plain text. The two bad files together give one warning.
    EXPECT_EQ(Names(folder), "a.jpg|x.jpg|y.JPG");
    EXPECT_EQ(warnings, 1);

    TPuntoCoord place = Place(2, 41);
    // Leaves an unsaved move on a.jpg, which the later rescan must not lose.
    folder.ElemN(0)->Desplaza_a(place, -1, DESPL_Normal);
    Photo("trip/0.jpg");
    TMonitorProc cancelled;
    cancelled.Cancelar();
    // Starts as true so that the check below proves that a cancelled refresh sets it to false.
    // Cancelling counts as success, not as an error.
    bool changed = true;
    EXPECT_TRUE(folder.RefreshEx(&cancelled, error, changed));
    EXPECT_FALSE(changed);

    std::filesystem::remove(docs / "trip/x.jpg");
    Config->Fotos.Abre_Subdirectorios_Fotos = true;
    EXPECT_TRUE(folder.RefreshEx(nullptr, error, changed) && changed);
    // The new 0.jpg comes in, the deleted x.jpg goes, and the subfolder stands after the photos.
    // Since 0.jpg sorts first, a.jpg has moved from index 0 to 1.
    EXPECT_EQ(Names(folder), "0.jpg|a.jpg|y.JPG|more");
    // The link "up" adds nothing here, so the loop was not entered.
    EXPECT_EQ(Names(*folder.ElemN(3)), "c.jpg");
    EXPECT_TRUE(folder.ElemN(1)->Modificado());

    std::filesystem::create_directory(docs / "empty");
    EXPECT_FALSE(folder.Lee((docs / "empty").c_str(), error));
    EXPECT_EQ(error.strncmp("There are no photos in this folder."), 0);
}

TEST_F(Photos, ThumbnailsStandUprightInTheChosenSize) {
    TFoto photo;
    // Orientation 6 means that the stored picture has to be turned a quarter. 1600 x 1200 is
    // reduced to 160 x 120 and then stands as 120 x 160.
    ASSERT_TRUE(photo.Lee(Photo("turned.jpg", "-Orientation#=6", 1600, 1200).c_str(), error));
    const TDibIG& upright = *photo.thumbnail.Picture();
    EXPECT_EQ(upright.RectRot(), TRectIG(0, 0, 120, 160));
    // Rows may run from the top or from the bottom, told by the sign of the height. Of 160 rows, y
    // = 10 counted downwards and y = 150 counted upwards are both near the top edge.
    EXPECT_GT(upright.GetPixel(60, upright.Height() < 0 ? 10 : 150).Red(), 200);  // the left half is on top

    ASSERT_TRUE(photo.Lee(Photo("plain.jpg").c_str(), error));
    // The shape stays 4:3 in whole pixels: 59 * 3 / 4 = 44.25 gives 44, and 31 * 3 / 4 = 23.25
    // gives 23.
    for (const auto [setting, width, height] : {std::array{0, 160, 120}, {2, 59, 44}, {3, 31, 23}}) {
        Config->Fotos.Thumbnail = setting;
        EXPECT_EQ(photo.thumbnail.Picture(photo.SizeOnMap())->RectRot(), TRectIG(0, 0, width, height));
        EXPECT_EQ(photo.SizeOnMap(2).cx, 2 * width);  // on paper and dense screens
    }
}

TEST_F(Photos, AreSeenWholeWhenTheViewIsFittedToThem) {
    Photo("trip/a.jpg", placed);
    Photo("trip/b.jpg", "-GPSLatitude*=41.5 -GPSLongitude*=3.5 ");
    // Fitting the two positions alone would put the photos at the edge of the window and cut their
    // thumbnails, so the zoom has to leave room for half a thumbnail on each side.
    ASSERT_TRUE(view->Zoom_To_it(&Folder(), -1, 100, false, true));
    const TRectIG window = view->idc.GetClientRect();
    for (const auto& photo : Folder().Photos()) {
        const TPointIG at = Pixel(photo->position);
        const TSizeIG size = photo->SizeOnMap();
        EXPECT_TRUE(at.x - size.cx / 2 >= window.left && at.x + size.cx / 2 <= window.right &&
                    at.y - size.cy / 2 >= window.top && at.y + size.cy / 2 <= window.bottom);
    }
}

TEST_F(Photos, CommentsAndPlacesOutlastALogOut) {
    const TEnumCampo comment = TFoto::GetCampoDeExifTag({EXIF_Photo, TAG_UserComment});
    const TPuntoCoord elsewhere = Place(3, 42);
    // The bytes are kept to prove later that nothing touches the file before the explicit save.
    const std::string original = Bytes(Photo("trip/a.jpg", placed + "-UserComment=old"));
    Photo("trip/b.jpg", "-Make=Camera");
    for (const auto& photo : Folder().Photos()) {
        TValCampo value;
        // The two photos swap roles: a.jpg loses its comment and its place, b.jpg gains both. The
        // text must be chosen before the position is changed, because both lines ask
        // Tiene_Coordenadas.
        value.texto = photo->Tiene_Coordenadas() ? "" : "The hut\nin May";
        EXPECT_TRUE(photo->Modifica_Campo_Global2(comment, value, error));
        photo->position = photo->Tiene_Coordenadas() ? TPuntoCoord() : elsewhere;
    }
    const std::filesystem::path card = docs / "trip", unplugged = docs / "unplugged";
    // The folder is there in round 0, gone in 1 and 2, back in 3, and gone again in 4 and 5. Edits
    // must survive a restart without the folder, a second one in a row, and its return.
    for (int logOuts = 0; logOuts < 6; logOuts++) {
        SaveAutomaticWorkspace(*view);
        KeepUnsavedChanges(*view);
        const bool unplugs = logOuts == 1 || logOuts == 4;
        if (unplugs) std::filesystem::rename(card, unplugged);
        if (logOuts == 3) std::filesystem::rename(unplugged, card);
        Start();
        bool close = false;
        view->Carga_AutoOpen(close);
        // Just the rounds in which the folder disappears may report it. Any message left from the
        // rounds after that fails the check below the loop.
        if (unplugs) messages.clear();  // that the folder is gone
    }
    std::filesystem::rename(unplugged, card);  // while the program runs
    EXPECT_THAT(messages, testing::IsEmpty());
    EXPECT_EQ(Folder().Photos().size(), 2);
    EXPECT_EQ(Bytes(docs / "trip/a.jpg"), original);
    EXPECT_TRUE(document->Guardar_Todo(true));
    const std::string tags = "exiftool -s3 -UserComment -Make -c %.4f -GPSPosition ";
    // With -s3 exiftool prints bare values and skips missing tags, so an empty output means that
    // both the comment and the position were removed.
    EXPECT_EQ(Output(tags + (docs / "trip/a.jpg").string()), "");
    // Exiftool shows the line break inside the comment as a dot. Place takes the longitude first,
    // so Place(3, 42) reads back as 42 N, 3 E.
    EXPECT_EQ(Output(tags + (docs / "trip/b.jpg").string()), "The hut.in May\nCamera\n42.0000 N, 3.0000 E\n");
}

TEST_F(Photos, ALoosePhotoIsPickedMovedSavedAndClosedLikeAnyFile) {
    Show<TVolGPS>(SavedTrack("t.trk"));
    TFoto& photo = Show<TFoto>(Photo("loose.jpg", placed + "-UserComment=old -FNumber=5.6").c_str());
    Paint("photo");
    const TPointIG centre = Pixel(photo.position);
    EXPECT_GT(picture.GetPixel(centre.x - 40, centre.y).Red(), 200);
    long long part;
    // The thumbnail is 160 x 120 around the position, so it reaches 80 pixels sideways and 60 up
    // or down: 79 and 59 hit it, 81 misses.
    EXPECT_EQ(view->Busca_Objeto_en({centre.x + 79, centre.y - 59}, part), &photo);
    EXPECT_NE(view->Busca_Objeto_en({centre.x + 81, centre.y}, part), &photo);
    Config->Fotos.Pinta_thumbnail = false;
    // Without thumbnails a small mark is picked instead, which reaches 15 pixels from the centre
    // but not 16.
    EXPECT_EQ(view->Busca_Objeto_en({centre.x + 15, centre.y + 15}, part), &photo);
    EXPECT_NE(view->Busca_Objeto_en({centre.x + 16, centre.y}, part), &photo);

    const TEnumCampo comment = TFoto::GetCampoDeExifTag({EXIF_Photo, TAG_UserComment});
    EXPECT_STREQ(IDCampoRegistrado(comment), "Exif::34450");
    TElementoGPSMultipleProps selected;
    selected.elems.Anyade(&photo);
    // The same questions go to the photo and to a multiple selection that holds it, since both
    // must offer the same fields. The casts give the list one element type.
    for (const TElementoGPS* e :
         {static_cast<TElementoGPS*>(&photo), static_cast<TElementoGPS*>(&selected)}) {
        EXPECT_TRUE(e->Campo_Global_Visible(comment));
        EXPECT_FALSE(e->Campo_Global_Visible(TFoto::GetCampoDeExifTag({EXIF_Main, TAG_XResolution})));
    }
    TValCampo value;
    // Two values are stored where one is expected; the field must show the first, "100", and not
    // both.
    photo.exif.SetTag(TTifTag::Shorts(EXIF_Photo, TAG_PictureWidth, {100, 0}));  // as some cameras do
    constexpr uint16_t kFNumber = 33437;
    for (const auto& [tag, shown] : {std::pair(uint16_t(TAG_PictureWidth), "100"), {kFNumber, "5.6"}}) {
        photo.Retorna_Val_Campo_Global1(TFoto::GetCampoDeExifTag({EXIF_Photo, tag}), value, false, false);
        EXPECT_STREQ(value.texto, shown);
    }
    EXPECT_TRUE(photo.Retorna_Val_Campo_Global1(comment, value, false, false) && value.texto == "old");
    value.texto = "The hut";
    EXPECT_TRUE(photo.Modifica_Campo_Global2(comment, value, error));
    TPuntoCoord elsewhere = Place(3, 42);
    // A move flagged DESPL_WithoutPosition is refused by a photo, while the same move with
    // DESPL_Normal is accepted.
    EXPECT_FALSE(photo.Desplaza_a(elsewhere, -1, DESPL_WithoutPosition));
    EXPECT_TRUE(photo.Desplaza_a(elsewhere, -1, DESPL_Normal));
    EXPECT_TRUE(document->Guardar_Todo(true));
    EXPECT_EQ(Exiftool("-T -m -c %+.4f -GPSLatitude -UserComment", docs / "loose.jpg"),
              "+42.0000\tThe hut\n");
    // A default TPuntoCoord stands for no place. Moving the photo there must remove the GPS tags
    // from the file on saving, which exiftool -T shows as "-", and leave the comment alone.
    TPuntoCoord nowhere;  // as when its place is undone
    EXPECT_TRUE(photo.Desplaza_a(nowhere, -1, DESPL_Normal));
    EXPECT_TRUE(document->Guardar_Todo(true));
    EXPECT_EQ(Exiftool("-T -m -GPSLatitude -UserComment", docs / "loose.jpg"), "-\tThe hut\n");

    EXPECT_TRUE(view->CloseFile(photo));
    EXPECT_FALSE(document->HayFotos());
    view->Ejecuta_Comanda(CMD_Undo);
    // Undo must bring the photo back after its closing had left the document without photos.
    EXPECT_EQ(Names(TCjtoFotos::Of(*document)), "loose.jpg");
}

TEST_F(Photos, ThoseThatAreSentAlongAreSavedFirst) {
    Photo("trip/a.jpg"), Photo("trip/b.jpg");
    TFotos& folder = Folder();
    TBalizas& list = Show<TBalizas>(SavedWaypoints("a.wpt"));
    // Ties a.jpg to the waypoint list as an attachment; b.jpg stays unattached and serves as the
    // counterexample at the end.
    list[0].CreateContenedor()->Anyade_Archivo(folder.ElemN(0)->nombre, nullptr, TipoCont_Default);
    list.TeModifique();
    document->selection.elems.Anyade(&list);
    // The list is sent once by itself and once inside the selection. The latitude differs, 41 and
    // then 42, so a stale copy from the first pass cannot satisfy the second.
    for (TElementoGPS* sent :
         {static_cast<TElementoGPS*>(&list), static_cast<TElementoGPS*>(&document->selection)}) {
        messages.clear();
        TPuntoCoord place = Place(2, sent == &list ? 41 : 42);
        for (const int i : {0, 1}) folder.ElemN(i)->Desplaza_a(place, -1, DESPL_Normal);
        view->Ejecuta_Comanda_Obj(CMD_SendToFolder, sent, false, (raiz / "card").c_str());
        EXPECT_EQ(messages.size(), sent == &list ? 1u : 2u);  // the second also asks whether to replace
        // The edit was only in memory, so the copy can show the new latitude only if the photo was
        // saved before it was copied.
        EXPECT_EQ(Exiftool("-n -s3 -GPSLatitude", raiz / "card/trip/a.jpg"), sent == &list ? "41\n" : "42\n");
    }
    // b.jpg was moved too but is attached to nothing that was sent, so it must remain unsaved.
    EXPECT_TRUE(folder.ElemN(1)->Modificado());
}

TEST_F(Photos, TakenOutOfTheirFolderOrPlacedByAWaypointTheyComeBack) {
    Config->Fotos.Abre_Subdirectorios_Fotos = true;
    Photo("trip/a.jpg", placed);
    for (const char* name : {"trip/b.jpg", "trip/more/c.jpg"}) Photo(name);
    TFotos& folder = Folder();
    // Covers both levels: a photo directly in the folder, and one in the subfolder "more", which
    // is element 2 after a.jpg and b.jpg. Undo has to restore the order too, as the joined names
    // are compared.
    for (TElementoGPS* parent : {static_cast<TElementoGPS*>(&folder), folder.ElemN(2)}) {
        const std::string all = Names(*parent);
        EXPECT_TRUE(view->Elimina_Objeto(*parent->ElemN(0)));
        EXPECT_NE(Names(*parent), all);
        view->Ejecuta_Comanda(CMD_Undo);
        EXPECT_EQ(Names(*parent), all);
    }

    TFoto& photo = *folder.Photos()[0];
    const TPuntoCoord before = photo.position;
    auto* const waypoint = new TBaliza;
    waypoint->Coord = Place(3, 42);
    // A waypoint dropped on a photo does not become its child: the photo takes over the
    // coordinates and is itself returned as the result.
    EXPECT_EQ(InsertWithUndo(view.get(), photo, -1, *waypoint, false, error), &photo);
    EXPECT_EQ(photo.position, Place(3, 42));
    view->Ejecuta_Comanda(CMD_Undo);
    EXPECT_EQ(Names(folder), "a.jpg|b.jpg|more");
    EXPECT_EQ(photo.position, before);
}

TEST_F(Photos, SeveralGetOnePlace) {
    TElementoGPSMultipleProps selected;
    TPuntoCoord hut = Place(3, 42);
    TValCampo value;
    // The value carries a pointer to the local hut, which therefore has to live until the field
    // has been changed.
    value.objeto = &hut;
    for (const char* name : {"trip/a.jpg", "trip/b.jpg"}) Photo(name);
    for (const auto& photo : Folder().Photos()) selected.elems.Anyade(photo.get());
    EXPECT_TRUE(selected.Modifica_Campo_Global2(CAMPO_PhotoPosition, value, error));
    for (const auto& photo : Folder().Photos()) EXPECT_TRUE(photo->position == hut && photo->Modificado());
}

TEST_F(Photos, ATrackPlacesThemWhereExiftoolDoes) {
    TVolGPS& track = Show<TVolGPS>(SavedTrack("t.gpx", 5));
    // With the offset of -300 the three dated photos fall 15, 0 and 41 seconds after the start.
    // The five points lie 10 seconds apart and end at 40, so the last photo is outside by one
    // second.
    const Path between = Photo("trip/a.jpg", TakenAfter(300 + 15));
    Photo("trip/b.jpg", TakenAfter(300));
    Photo("trip/late.jpg", TakenAfter(300 + 41));
    Photo("trip/undated.jpg");
    std::filesystem::copy(between, docs / "theirs.jpg");
    // Exiftool tags a copy from the same track with the same clock correction, as an independent
    // reference for the result.
    Exiftool("-geotag '" + (docs / "t.gpx").string() + "' -geosync=-300", docs / "theirs.jpg");

    TDades run{.track = &track, .offset = -300, .place = true};
    for (const auto& photo : Folder().Photos()) run.photos.push_back(photo.get());
    unir(run);
    EXPECT_EQ(run.placed, 2);
    ASSERT_EQ(run.outside.size(), 1u);
    EXPECT_STREQ(run.outside[0]->nombre.nom_fitx_ext(), "late.jpg");
    EXPECT_EQ(run.undated, 1);
    EXPECT_FALSE(track.Modificado());
    EXPECT_TRUE(document->Guardar_Todo(true));
    const char* const position = "-T -c %+.6f -GPSLatitude -GPSLongitude -GPSAltitude#";
    // 15 seconds is halfway between points 1 and 2, and the place is interpolated: latitude
    // 41.0015, altitude 107.5.
    EXPECT_EQ(Exiftool(position, between), "+41.001500\t+2.000000\t107.5\n");
    EXPECT_EQ(Exiftool(position, between), Exiftool(position, docs / "theirs.jpg"));

    track.puntos[0].CreateWaypoint().SetSubString(TBaliza::Name, "Hut");
    run.attach = true;
    unir(run);
    EXPECT_EQ(run.attached, 2);
    // Attaching hangs the photo on a track point, so 15 seconds now goes to point 2 and the photo
    // takes that point's exact position instead of the interpolated one.
    EXPECT_EQ(run.photos[0]->position, track.puntos[2].Coord);
    EXPECT_TRUE(track.puntos[2].GetContenedor()->F_Busca_Fichero(between.c_str()));
    EXPECT_TRUE(track.puntos[0].GetContenedor()->F_Busca_Fichero(run.photos[1]->nombre));

    // The clock was ten seconds more wrong: the photos and their captions move, named places stay.
    TFitxCont* const theirs = track.puntos[2].GetContenedor()->F_Busca_Fichero(between.c_str());
    theirs->comentario = "Sunrise";
    track.puntos[2].Baliza()->SetSubString(TBaliza::Symbol, Config->Balizas.Simbolo.d_str());  // as reopened
    track.puntos[4].CreateContenedor()->Anyade_Archivo(between.c_str(), "", TipoCont_Default);
    // a.jpg is now at 25 seconds and goes to point 3, b.jpg at 10 seconds and goes to point 1.
    run.offset = -290;
    unir(run);
    // This waypoint was there just for the photo, so it disappears with it. The one on point 0 has
    // a name of its own and stays, with its attachments emptied.
    EXPECT_FALSE(track.puntos[2].Baliza());
    ASSERT_TRUE(track.puntos[3].Baliza());
    EXPECT_STREQ(track.puntos[3].GetContenedor()->fitxers[0].comentario, "Sunrise");
    EXPECT_STREQ(track.puntos[0].Baliza()->GetSubString(TBaliza::Name), "Hut");
    EXPECT_FALSE(track.puntos[0].GetContenedor()->fitxers.Numero());
    EXPECT_TRUE(track.puntos[1].GetContenedor()->F_Busca_Fichero(run.photos[1]->nombre));
    EXPECT_TRUE(track.puntos[4].GetContenedor()->F_Busca_Fichero(between.c_str()));  // hung there by hand
}

TEST_F(Photos, TheirWaypointsGoAlongWhenTheClockIsCorrectedAndOtherPlacesStay) {
    // The letter after "trip/" picks the time: a, b and c are taken at 10, 20 and 40 seconds and
    // so belong to points 1, 2 and 4.
    for (const char* name : {"trip/a.jpg", "trip/b.jpg", "trip/c.jpg"})
        Photo(name, TakenAfter(name[5] == 'a' ? 10 : name[5] == 'b' ? 20 : 40));
    // Runs once per file format, because the saved track must still tell which waypoints came from
    // photos after it is reopened.
    for (const char* name : {"t.gpx", "t.trk"}) {
        TVolGPS* track = &Show<TVolGPS>(SavedTrack(name, 8));
        // Writes one "|" per track point, followed by the waypoint's name and then its files with
        // their captions. It captures the track pointer by reference, so it follows the reopened
        // track.
        const auto waypoints = [&] {
            std::string all;
            for (TPuntVol& point : track->puntos) {
                all += '|';
                if (!point.Baliza() || IsEndMark(point)) continue;
                all += point.Baliza()->nombre.c_str();
                for (const TFitxCont& file : point.GetContenedor()->fitxers)
                    all += std::string(" ") + file.nombre.nom_fitx_ext().c_str() + file.comentario.c_str();
            }
            return all;
        };
        track->puntos[4].CreateWaypoint().SetSubString(TBaliza::Name, "Hut");
        TDades run{.track = track, .offset = 0, .attach = true, .place = true};
        for (const auto& photo : Folder().Photos()) run.photos.push_back(photo.get());
        unir(run);
        EXPECT_EQ(waypoints(), "|| a.jpg| b.jpg||Hut c.jpg|||");
        track->puntos[1].Baliza()->SetSubString(TBaliza::Name, "Bridge");
        track->puntos[2].Baliza()->SetSubString(TBaliza::Name, "River");
        track->TeModifique();
        EXPECT_TRUE(document->Guardar_Todo(true));
        view->CloseFile(*track);
        run.track = track = &Show<TVolGPS>((docs / name).c_str());
        EXPECT_EQ(waypoints(), "||Bridge a.jpg|River b.jpg||Hut c.jpg|||");

        // Everything moves one point on: a to 2, b to 3, c to 5. Bridge and River were made for
        // their photos and go along, while Hut was there before and stays on point 4 without
        // c.jpg.
        run.offset = 10;
        // Placing without attaching comes first, to show that it does not spoil the later move of
        // the waypoints.
        run.attach = false;
        unir(run);
        run.attach = true, run.place = false;
        unir(run);
        EXPECT_EQ(waypoints(), "|||Bridge a.jpg|River b.jpg|Hut| c.jpg||");
        // b.jpg reaches point 4, which already has the name Hut. That name wins, and River is kept
        // as the caption of the photo.
        run.offset = 20;
        unir(run);
        EXPECT_EQ(waypoints(), "||||Bridge a.jpg|Hut b.jpgRiver|| c.jpg|");
        // Bridge becomes a caption on Hut in the same way. b.jpg goes on to the free point 5,
        // where River remains its caption and does not turn back into a name.
        run.offset = 30;
        unir(run);
        EXPECT_EQ(waypoints(), "|||||Hut a.jpgBridge| b.jpgRiver|| c.jpg");
        view->CloseFile(*track);
    }
}

TEST_F(Photos, ACameraFollowsSummerTimeAndRestsBetweenRecordings) {
    // The rule sets summer time, UTC+2, from day 150 to day 155 of the year, and UTC+1 outside it.
    // Calcula_Hora_Local has to run after each change of TZ for the program to notice it.
    setenv("TZ", "CET-1CEST,J150,J155", 1);  // the first days of June
    Calcula_Hora_Local();
    TVolGPS &track = Show<TVolGPS>(SavedTrack("t.gpx", 5)), later;
    later.Asigna_Vuelo(track);
    // Times are in seconds, so the second recording is the first one moved by nine days, from 1 to
    // 10 June. Its points become 5 to 9 of the joined track.
    for (TPuntVol& point : later.puntos) point.Temps += 9 * 24 * 3600.0;
    track.Importa_Puntos(later, 0, 4, true, false, true);
    // 14:00:10 in summer time and 13:00:10 on 10 June in winter time are both 12:00:10 UTC, which
    // is the second point of each recording: 1 and 6. b.jpg falls in the pause between them.
    Photo("trip/a.jpg", " -DateTimeOriginal='2023:06:01 14:00:10' ");
    Photo("trip/b.jpg", placed + "-DateTimeOriginal='2023:06:06 13:00:00' ");
    Photo("trip/c.jpg", " -DateTimeOriginal='2023:06:10 13:00:10' ");
    TDades run{.track = &track, .place = true};
    for (const auto& photo : Folder().Photos()) run.photos.push_back(photo.get());
    unir(run);
    unsetenv("TZ");
    Calcula_Hora_Local();
    EXPECT_EQ(run.placed, 2);
    EXPECT_EQ(run.photos[0]->position, track.puntos[1].Coord);
    EXPECT_EQ(run.photos[2]->position, track.puntos[6].Coord);
    // A photo from the pause is not interpolated across it: it is reported as outside and keeps
    // the place it had.
    EXPECT_THAT(run.outside, testing::ElementsAre(run.photos[1]));
    EXPECT_FALSE(run.photos[1]->Modificado());
}

TEST_F(Photos, APhotoThatTellsItsTimeZoneIsPlacedByItUnlessTheClocksWereCompared) {
    TVolGPS& track = Show<TVolGPS>(SavedTrack("t.gpx", 5));
    const std::string abroad = " -DateTimeOriginal='2023:06:01 17:30:10' ";
    // 17:30:10 less the zone of 5:30 is 12:00:10 UTC. The next photo has no zone, but its
    // satellite time, 12:00:08, reveals the same 5:30 despite the two seconds between them.
    Photo("trip/a.jpg", abroad + "-OffsetTimeOriginal=+05:30 ");
    Photo("trip/hears satellites.jpg", abroad + "-GPSTimeStamp=12:00:08 ");
    Photo("trip/hears none.jpg", abroad + "-GPSTimeStamp=00:00:00 ");
    // The satellite time is some 20 minutes behind the clock. That must not be taken for a time
    // zone, so 12:00:10 stands.
    Photo("trip/indoors.jpg", " -DateTimeOriginal='2023:06:01 12:00:10' -GPSTimeStamp=11:40:00 ");
    Photo("trip/phone.jpg",
          " -DateTimeOriginal='2023:06:01 14:00:10' -OffsetTimeOriginal=+02:00 -GPSTimeStamp=12:00:08 ");
    TDades run{.track = &track, .place = true};
    run.photos.push_back(Folder().Photos()[0].get());
    TTempsUTC taken;
    ASSERT_TRUE(run.WhenTaken(*run.photos[0], taken) && run.photos[0]->GetElemTime(taken));
    // WhenTaken and GetElemTime write to the same variable one after the other, so this checks the
    // value from GetElemTime.
    EXPECT_EQ(taken.Segs1970(), noon + 10);
    unir(run);
    EXPECT_EQ(run.placed, 1);
    // Index 1 is "hears none.jpg", which sorts before "hears satellites.jpg". Its satellite time
    // of 00:00:00 tells nothing, so its time is not checked until an offset is given.
    for (const size_t known : {0, 2, 3, 4}) {  // by the photo's zone or by the satellites
        EXPECT_TRUE(run.WhenTaken(*Folder().Photos()[known], taken));
        EXPECT_EQ(taken.Segs1970(), noon + 10) << known;
    }
    // Gives the clock of "hears none.jpg" its missing correction: 17:30:10 less 5:30 is 12:00:10.
    // The phone's clock, 14:00:10, would come to 08:30:10 by the same sum, yet noon + 10 is still
    // expected of it.
    run.offset = -5.5 * 3600 - track.Hora_Local_Vol();
    for (const auto& photo : Folder().Photos()) {
        EXPECT_TRUE(run.WhenTaken(*photo, taken));
        EXPECT_EQ(taken.Segs1970(), noon + 10) << photo->nombre;
    }
}

TEST_F(Photos, TheNextOneThatIsOpenedIsInSight) {
    constexpr float kPixelsPerMetre = 2;
    view->idc.Posiciona_Centro_y_Escala(Show<TFoto>(Photo("a.jpg", placed).c_str()).position,
                                        kPixelsPerMetre);
    const std::string next = Photo("b.jpg", "-GPSLatitude*=41.013 -GPSLongitude*=2.01 ");  // 330 m further
    // 330 m at 2 pixels per metre is about 660 pixels from the centre, so OPEN_MakeVisible has to
    // move the view.
    view->Abre_Archivo(next.c_str(), nullptr, nullptr, OPEN_MakeVisible);
    EXPECT_TRUE(view->idc.Punto_Visible(Pixel(Place(2.01, 41.013)), 0));
}

TEST_F(Photos, FoldersBecomeWaypointsAndComeBackWithTheWorkspace) {
    Photo("trip/a.jpg", placed);
    Photo("trip/b.jpg");
    const TStringNomFitx trip = (docs / "trip").c_str(), workspace = (docs / "w.cjt").c_str();
    auto* imported =
        reinterpret_cast<TBalizas*>(view->Ejecuta_Comanda(CMD_ImportGeotaggedPhotos, false, trip));
    // b.jpg has no coordinates and gives no waypoint. The one from a.jpg is named after the file
    // without its extension.
    ASSERT_TRUE(imported && imported->Numero() == 1);
    EXPECT_STREQ((*imported)[0].nombre, "a");
    EXPECT_NEAR((*imported)[0].Coord.Lat(), 41.01, 1e-6);
    view->Elimina_Objeto(*imported);

    view->Ejecuta_Comanda(CMD_OpenPhotoFolder, false, trip);
    TParamsInsertaHijo dropped{.copia = 1};
    // Dropping the open folder on the waypoints as a copy must give the same single waypoint as
    // the import command, and leave the folder open for the workspace saved below.
    ASSERT_TRUE(document->Balizas().Inserta_Hijo(Folder(), dropped, error));
    EXPECT_EQ(dropped.copied->Numero(), 1);
    view->Elimina_Objeto(*dropped.copied);

    ASSERT_TRUE(view->Guarda_Perfil(workspace, error));
    view->Ejecuta_Comanda_Obj(CMD_CloseThisPhotoFolder, &Folder());
    EXPECT_FALSE(document->HayFotos());
    ASSERT_TRUE(view->Abrir_Perfil(workspace, error, nullptr, false));
    EXPECT_EQ(Names(TCjtoFotos::Of(*document)), "trip");
    view->Ejecuta_Comanda(CMD_ClosePhotoFolder);
    EXPECT_FALSE(document->HayFotos());
}

TEST_F(Photos, APhotoIsOpenOnceAndHiddenOrRemovedOnesStaySo) {
    Config->Fotos.Abre_Subdirectorios_Fotos = true;
    for (const char* name : {"trip/b.jpg", "trip/blurred.jpg", "trip/noon/c.jpg", "trip/noon/dark.jpg"})
        Photo(name);
    const TStringNomFitx trip = (docs / "trip").c_str(), workspace = (docs / "w.cjt").c_str();
    TFoto& photo = Show<TFoto>(Photo("trip/a.jpg", placed).c_str());
    TCjtoFotos& all = TCjtoFotos::Of(*document);
    // A photo opened by itself gets a group of its own, which must vanish once its folder is
    // opened.
    ASSERT_EQ(all.Groups().size(), 1u);
    EXPECT_EQ(all.GroupOf(photo), all.Groups()[0]);

    view->Ejecuta_Comanda(CMD_OpenPhotoFolder, false, trip);
    EXPECT_EQ(Names(all), "trip");
    // The folder adopts the photo object that was already open instead of reading a second one, so
    // the reference stays valid and opening the file again returns it.
    EXPECT_EQ(photo.padre, &Folder());
    EXPECT_EQ(Folder().Numero(), 4);
    EXPECT_EQ(view->Abre_Archivo(photo.nombre), &photo);
    EXPECT_EQ(Names(all), "trip");

    photo.Modifica_Visible(false);
    for (const char* name : {"blurred.jpg", "noon/dark.jpg"})
        view->Elimina_Objeto(*Folder().Busca_Elemento_GPS_nom((docs / "trip" / name).c_str()));
    all.Modifica_Visible(false);
    ASSERT_TRUE(view->Guarda_Perfil(workspace, error));
    view->Ejecuta_Comanda(CMD_ClosePhotoFolder);
    // Made visible again on purpose, so that the hidden state found after loading can come only
    // from the workspace.
    all.Modifica_Visible(true);
    ASSERT_TRUE(view->Abrir_Perfil(workspace, error, nullptr, false));
    EXPECT_FALSE(all.bits.visible);
    std::string shown;
    for (const auto& known : Folder().Photos())
        if (known->bits.visible) shown += known->nombre.nom_fitx_ext().c_str();
    EXPECT_EQ(shown, "b.jpg");
    // The hidden a.jpg is still listed, while the removed blurred.jpg does not return although its
    // file is still on disk.
    EXPECT_EQ(Names(Folder()), "a.jpg|b.jpg|noon");
    EXPECT_EQ(Names(*Folder().ElemN(2)), "c.jpg");

    Exiftool("-UserComment=theirs", docs / "trip/a.jpg");
    view->Abre_Archivo((docs / "trip/a.jpg").c_str());
    EXPECT_EQ(Names(all), "trip");
}

TEST_F(Photos, WhatAnotherProgramWritesMeanwhileStaysWithoutAQuestion) {
    const Path file = Photo("trip/a.jpg", "-UserComment=old");
    // Fetches the photo anew on each call, because a restart in between replaces the objects of
    // the session.
    const auto say = [&](const char* text) {
        TValCampo value;
        value.texto = text;
        const TEnumCampo comment = TFoto::GetCampoDeExifTag({EXIF_Photo, TAG_UserComment});
        EXPECT_TRUE(Folder().ElemN(0)->Modifica_Campo_Global2(comment, value, error));
    };
    const auto saved = [&] {
        EXPECT_TRUE(ElemsIO.Guarda_Elemento(*Folder().ElemN(0)));
        return Exiftool("-T -m -c %+.2f -GPSLatitude -UserComment", file);
    };
    // The other program writes after the unsaved changes were kept and before the next start, so
    // the difference has to be found on loading.
    const auto logOut = [&](const std::string& theirs) {
        SaveAutomaticWorkspace(*view);
        KeepUnsavedChanges(*view);
        Exiftool(theirs, file);
        Start();
        bool close = false;
        view->Carga_AutoOpen(close);
    };
    say("first");
    Exiftool(placed, file);
    // The two sides changed different tags, so both survive: their position and our comment.
    EXPECT_EQ(saved(), "+41.01\tfirst\n");
    say("second");
    EXPECT_EQ(saved(), "+41.01\tsecond\n");
    say("third");
    logOut("-GPSLatitude*=42");
    EXPECT_EQ(saved(), "+42.00\tthird\n");
    TPuntoCoord place = Place(2, 43);
    EXPECT_TRUE(Folder().ElemN(0)->Desplaza_a(place, -1, DESPL_Normal));
    logOut("-UserComment=theirs");
    EXPECT_EQ(saved(), "+43.00\ttheirs\n");
    EXPECT_THAT(messages, testing::IsEmpty());
    say("fourth");  // would replace what they have written
    Exiftool("-UserComment=theirs, too", file);
    saved();
    // Now both sides changed the same tag, which cannot be merged, so the user is asked once.
    EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("changed by somebody else")));
    say("fifth");
    logOut("-UserComment=theirs again");
    saved();
    // The same conflict across a restart brings the total to two.
    EXPECT_EQ(messages.size(), 2);
}

TEST_F(Photos, ThePlaceOfOneIsNotWrittenIntoAnotherThatHasTakenItsName) {
    Photo("trip/IMG_0001.jpg", " -DateTimeOriginal='2023:06:01 14:00:10' ");
    TPuntoCoord place = Place(3, 42);
    EXPECT_TRUE(Folder().ElemN(0)->Desplaza_a(place, -1, DESPL_Normal));
    // Overwrites the file with a picture taken at another time, while the place meant for the
    // first one is still unsaved.
    const Path another = Photo("trip/IMG_0001.jpg", placed + "-DateTimeOriginal='2023:07:02 09:00:00' ");
    const std::string original = Bytes(another);
    EXPECT_FALSE(ElemsIO.Guarda_Elemento(*Folder().ElemN(0)));
    // Takes the messages out and leaves the list empty, so that the check after the restart sees
    // just the new one.
    EXPECT_THAT(std::exchange(messages, {}), testing::ElementsAre(testing::HasSubstr("another photo")));

    SaveAutomaticWorkspace(*view);
    KeepUnsavedChanges(*view);
    Start();
    bool close = false;
    view->Carga_AutoOpen(close);
    EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("IMG_0001.jpg")));  // that it is lost
    // The lost edit is dropped, not kept pending, so the full save that follows must leave the
    // other picture byte for byte as it was.
    EXPECT_FALSE(Folder().Modificado());
    EXPECT_TRUE(document->Guardar_Todo(true));
    EXPECT_EQ(Bytes(another), original);
}

TEST_F(Photos, AFolderThatIsOpenedAgainShowsWhatHasComeSince) {
    Config->Fotos.Abre_Subdirectorios_Fotos = true;
    for (const char* name :
         {"trip/blurred.jpg", "trip/gone.jpg", "trip/noon/c.jpg", "trip/placed.jpg", "trip/same.jpg"})
        Photo(name);
    TFotos& folder = Folder();
    const auto find = [&](const char* name) {
        return folder.Busca_Elemento_GPS_nom((docs / "trip" / name).c_str());
    };
    // These pointers are compared after the reopening, to prove that known photos are updated in
    // place and not replaced.
    TElementoGPS *const same = find("same.jpg"), *const moved = find("placed.jpg");
    TPuntoCoord place = Place(3, 42);
    EXPECT_TRUE(moved->Desplaza_a(place, -1, DESPL_Normal));
    view->Elimina_Objeto(*find("blurred.jpg"));
    std::filesystem::remove(docs / "trip/gone.jpg");
    // Rewrites c.jpg and placed.jpg with a new position, and adds d.jpg and z.jpg.
    for (const char* name : {"trip/noon/c.jpg", "trip/noon/d.jpg", "trip/placed.jpg", "trip/z.jpg"})
        Photo(name, placed);
    Show<TFoto>((docs / "trip/z.jpg").c_str());
    TCjtoFotos::Of(*document).Modifica_Visible(false);
    view->Ejecuta_Comanda(CMD_OpenPhotoFolder, false, (docs / "trip").c_str());
    EXPECT_TRUE(TCjtoFotos::Of(*document).bits.visible);
    EXPECT_EQ(Names(TCjtoFotos::Of(*document)), "trip");
    // blurred.jpg was removed by the user and stays away, gone.jpg has left the disk, and z.jpg,
    // opened by itself before, has joined the folder.
    EXPECT_EQ(Names(folder), "placed.jpg|same.jpg|z.jpg|noon");
    EXPECT_EQ(Names(*find("noon")), "c.jpg|d.jpg");
    // c.jpg had no edits, so its new content is read. placed.jpg had an unsaved move, which is
    // kept even though its file has changed.
    EXPECT_TRUE(static_cast<TFoto*>(find("noon/c.jpg"))->Tiene_Coordenadas());
    EXPECT_EQ(find("same.jpg"), same);
    EXPECT_TRUE(find("placed.jpg") == moved && moved->Modificado());
    EXPECT_THAT(messages, testing::IsEmpty());
}

TEST_F(Photos, TheMarkKeepsItsPlaceOnAFittedPicture) {
    TDibIG photo;
    photo.Crea(800, 600, 8);
    TFotoMark mark;
    mark.SetImage(&photo);
    const TRectIG screen(100, 50, 500, 350);
    TPointIG p(400, 300), outside(500, 200);
    // The 800 x 600 picture is shown at half size in a 400 x 300 rectangle: 100 + 400 / 2 = 300
    // and 50 + 300 / 2 = 200. The point is converted in place, so the next line turns it back.
    EXPECT_TRUE(mark.ImageToScreen(screen, p) && p == TPointIG(300, 200));
    EXPECT_TRUE(mark.ScreenToImage(screen, p) && p == TPointIG(400, 300));
    // x = 500 is the right edge of the rectangle, which already counts as outside.
    EXPECT_FALSE(mark.ScreenToImage(screen, outside));
}

}  // namespace
