/*
 * Writes small waypoint files into the folders for points of interest and speed cameras, lets the
 * document load them, and checks the layers, ticks and warnings that come of it. One test replaces
 * the document to see that the ticks last. The other catches the result of the background reading
 * and hands it over itself, so it can look at the document before and after.
 */
#include <future>

#include "WithDocument.h"
#include "base/threads/TProcesosLentos.h"
#include "document/TLoadedElements.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/attachments/TContenedor.h"
#include "polylines/layers/TCapasPolilineasMain.h"

namespace fs = std::filesystem;

class Pois : public WithDocument {
protected:
    const Path pois = docs / "VarnoGPS/POI", cameras = docs / "VarnoGPS/Radars";

    void Write(const Path& name, double lat, float radius = 0) {
        auto* file = new TBalizas;
        AddWaypoint(*file, "p", 2, lat).Radio.Set(radius);
        Save(file, name);
    }
};

TEST_F(Pois, FoldersAreCategoriesThatKeepTheirTicks) {
    for (const char* name : {"Food/Bars.wpt", "Food/Inns.wpt", "Sleep/Inns.wpt", "Fuel.wpt"})
        Write(pois / name, 41);
    PutFile(pois / "Empty/damaged.wpt", "\1");
    // A link back to its own parent: a search that follows it without a check would never end.
    fs::create_directory_symlink(pois, pois / "Food/circle");
    document->Abre_BalizasPoi();
    EXPECT_EQ(Names(document->Loaded()), "Points of interest");
    TCapasPolilineasMain& layers = *document->POIs().PoiLayers();
    ASSERT_EQ(layers.lista.Numero(), 3);
    EXPECT_EQ(layers.lista[0].NumEntidadesTotal(), 2);
    layers.lista[0].Modifica_Visible(false);
    EXPECT_TRUE(document->Verifica_Objeto(&layers.lista[0]) && document->DatosVacio());

    fs::remove(pois / "Fuel.wpt");
    // The old document has to be gone before the new one is made; assigning make_unique alone
    // would build the new one while the old still lives. Loading twice afterwards mustn't double
    // anything.
    document = nullptr;
    document = std::make_unique<TDatos_VarnoGPS_PC>(&root);
    for (int again = 0; again < 2; again++) document->Abre_BalizasPoi();
    EXPECT_EQ(document->POIs().PoiLayers()->lista.Numero(), 2);
    ASSERT_EQ(document->POIs().Numero(), 3);
    for (TBalizas& file : document->POIs()) EXPECT_EQ(file.AlarmsAreOn(), file.nombre.strstr("Sleep") > 0);
}

TEST_F(Pois, CamerasAreReadInTheBackgroundAndWarn) {
    Write(cameras / "north_EC.wpt", 41.001, 400);
    Write(cameras / "fixed_50_130.wpt", 45, 400);
    std::promise<std::function<void()>> posted;
    // Only catches the call, so nothing reaches the document until handOver runs on this thread. A
    // second call would throw, as a promise can be set once. It is reset afterwards because it
    // refers to this local promise.
    TProcesosLentosCB::Publish = [&](std::function<void()> call) { posted.set_value(std::move(call)); };
    document->Abre_BalizasPoi();
    const auto handOver = posted.get_future().get();
    EXPECT_EQ(document->POIs().Numero(), 0);
    handOver();
    TProcesosLentosCB::Publish = nullptr;

    EXPECT_EQ(Names(*document->POIs().CameraLayers()), "fixed_50_130|Section controls");
    EXPECT_EQ(document->POIs()[0][0].Icono->nom_fitx.nom_fitx_sinext(), "130");
    TBalizas& north = document->POIs()[2];
    EXPECT_TRUE(fs::exists(north.Contenedor->Busca_Tipo(TipoCont_Sonido).c_str()));
    AddWaypoint(Open(new TBalizas), "farther", 2, 41.002).Radio.Set(400);
    float distance = 0;
    VectorS<TBaliza*> all;
    // From latitude 41 the camera is 0.001 degrees or 111 m away and the other waypoint 222 m,
    // both within their radius of 400. The nearer one comes first and gives the distance.
    EXPECT_TRUE(document->Busca_Proximidad(Place(2, 41), 0, 20, distance, all));
    EXPECT_TRUE(all.Numero() == 2 && all[0] == &north[0]);
    EXPECT_NEAR(distance, 111, 1);
}
