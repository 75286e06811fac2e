#include "WithMaps.h"
#include "drawing/DrawingHooks.h"
#include "maps/raster/TCacheCeldas_GENERAL.h"
#include "maps/raster/TDiskCacheRaster.h"
#include "maps/raster/TLevelRaster_BASE.h"

namespace {

constexpr int kCell = 64;

// What a test sees of, and tells to, a source that the cache owns.
struct Server {
    std::atomic<int> reads = 0, running = 0, mostAtOnce = 0;
    std::atomic<bool> failing = false, hanging = false;
};

// An image of any size, each cell of one grey that tells its level.
class GreySource : public TVisorGrandesBitmaps {
public:
    GreySource(std::shared_ptr<Server> server, int side) : server_(std::move(server)) {
        width = side, height = -side;
    }
    static int Grey(int level) { return 20 + 10 * level; }

    void Deletea() override {}
    bool Abre(const TStringNomFitx&, DString&, bool, const char*, TMonitorProc*) override { return true; }
    bool RecomendableLeerloTodo() const override { return false; }
    int Bits_Per_Pixel() const override { return 24; }
    bool Lee_Zona_Ex(const TRectIG& source, const TRectIG& dest, TParamsSubTDib& params) override {
        server_->reads++;
        server_->mostAtOnce = std::max(server_->mostAtOnce.load(), ++server_->running);
        Eventually([&] { return !server_->hanging; });
        server_->running--;
        if (server_->failing) return params.texto_error = "404", false;
        PixelFormat().Create(*params.dib, dest.Ancho(), -dest.Alto());
        // The ratio of source to target width is a power of two, whose trailing zeros are the
        // level: 1024 pixels into 64 give 16, so level 4 and grey 60.
        params.dib->SetAllBytes8(uint8_t(Grey(std::countr_zero(unsigned(source.Ancho() / dest.Ancho())))));
        if (DString error; params.fitx_cache) {
            params.fitx_cache->Cambia_Ext("png");
            params.guardado_cache = static_cast<TDibIGformat*>(params.dib)->Guarda(*params.fitx_cache, error);
        }
        return true;
    }

private:
    std::shared_ptr<Server> server_;
};

class CellCache : public WithMaps {
protected:
    // Lets go of readers held in the source before the viewer closes, so that none stays waiting
    // after the test.
    ~CellCache() override { server->hanging = false, viewer = nullptr; }

    void OpenViewer(int side, CellCacheParams params = {}) {
        params.celda_ancho = params.celda_alto = kCell;
        params.quality = 0.75;
        viewer =
            std::make_unique<TVisorVarnoGPSFormat_Cache>(std::make_unique<GreySource>(server, side), params);
        ASSERT_WORKS(viewer->Abre(name, error, true, nullptr, nullptr));
    }
    // Paints that square of the image at that size.
    TParamsSubTDib Show(int left, int side, int size, bool waits = false) {
        TParamsSubTDib params;
        params.multithread = !waits;
        params.idc = &view;
        picture.Crea(kViewWidth, kViewHeight);
        view.BeginPaint(picture);
        view.RestoreAll();
        view.Clear(kPaper);
        viewer->Lee_Zona_Ex({left, 0, left + side, side}, {0, 0, size, size}, params);
        view.EndPaint();
        return params;
    }
    // A cell that has arrived shows only in a new painting, so this paints again until nothing is
    // pending, then waits for the readers to finish.
    void ShowSharp(int left, int side, int size) {
        ASSERT_TRUE(Eventually([&] { return Show(left, side, size).pending == 0; }));
        ASSERT_TRUE(Eventually([] { return !TVisorVarnoGPSFormat_Cache::isBusy(); }));
    }
    int Grey() const { return picture.GetPixel(10, 10).Red(); }

    TStringNomFitx name = "grey.web";
    std::shared_ptr<Server> server = std::make_shared<Server>();
    std::unique_ptr<TVisorVarnoGPSFormat_Cache> viewer;
};

TEST_F(CellCache, TheLevelFollowsTheZoom) {
    OpenViewer(1 << 28);
    // The level is the log2 of side / 256, but no less than 0: 4096 / 256 = 16 gives 4, 2^27 / 2^8
    // gives 19, and 100 is enlarged from level 0.
    for (const auto& [side, level] : {std::pair{100, 0}, {256, 0}, {512, 1}, {4096, 4}, {1 << 27, 19}}) {
        ShowSharp(0, side, 256);
        EXPECT_EQ(Grey(), GreySource::Grey(level)) << side;
    }
    EXPECT_EQ(server->mostAtOnce, 1);  // the source never said that it bears more
}

TEST_F(CellCache, ACoarseCellStandsInUntilTheSharpOneHasCome) {
    OpenViewer(4096);
    ShowSharp(0, 1024, 256);
    std::atomic<int> announced = 0;
    TVisorVarnoGPSFormat_Cache::SetCallbackNewCell(
        [](void* count) { ++*static_cast<std::atomic<int>*>(count); }, &announced);

    server->hanging = true;
    const TParamsSubTDib first = Show(0, 256, 256);
    // 256 pixels at level 0 take 4 x 4 cells of 64, none of which can arrive while the source
    // hangs.
    EXPECT_EQ(first.pending, 16);
    EXPECT_LT(first.proporcion, 1);
    EXPECT_EQ(Grey(), GreySource::Grey(2));

    server->hanging = false;
    ShowSharp(0, 256, 256);
    EXPECT_EQ(Grey(), GreySource::Grey(0));
    EXPECT_GE(announced, 16);
    // The callback holds the address of a local counter, so it has to go before the test ends.
    TVisorVarnoGPSFormat_Cache::SetCallbackNewCell(nullptr, nullptr);
}

TEST_F(CellCache, MemoryStaysNearTheSettingAndTheLastUsedCellsStay) {
    Config->Mapa.Maximum_MegaRAM_Cache_Maps_v25 = 1;
    OpenViewer(1 << 16, {.useThreads = false});
    // Each step shows 2 x 2 new cells. At three bytes a pixel a cell takes 12288 bytes, so the 156
    // steps ask for about 7.3 MiB, far beyond the 1 MiB set.
    for (int left = 128; left < 20000; left += 128) {
        Show(left, 128, 128);
        const int reads = server->reads;
        Show(0, 128, 128);
        // The first square costs 4 reads once; after that it is used in every step, and so is not
        // among the oldest cells, which make room.
        ASSERT_EQ(server->reads - reads, left == 128 ? 4 : 0);
        ASSERT_LE(TVisorVarnoGPSFormat_Cache::Memoria_Usada_Cache(), 1.08 * (1 << 20));
    }
    EXPECT_GE(TVisorVarnoGPSFormat_Cache::Memoria_Usada_Cache(), 0.85 * (1 << 20));
    viewer = nullptr;
    EXPECT_EQ(TVisorVarnoGPSFormat_Cache::Memoria_Usada_Cache(), 0);
}

TEST_F(CellCache, AFailedCellIsReadAgainAfterThePurge) {
    OpenViewer(kCell, {.max_threads = 2});
    server->failing = true;
    ShowSharp(0, kCell, kCell);
    // The failure is remembered: painting again shows its text without asking the server a second
    // time.
    EXPECT_STREQ(Show(0, kCell, kCell).texto_estado.c_str(), "404");
    EXPECT_EQ(server->reads, 1);

    server->failing = false;
    viewer->Purge_Error_Cells();
    ShowSharp(0, kCell, kCell);
    EXPECT_EQ(Grey(), GreySource::Grey(0));
}

TEST_F(CellCache, AfterAFailureThePictureIsAskedToTryAgain) {
    OpenViewer(kCell, {.max_threads = 2});
    // A first retry after 20 ms keeps the test short; the value is global, so the usual one is put
    // back at the end.
    const unsigned usual = _CacheCeldas_GENERAL.firstRetryMs.exchange(20);
    server->failing = true;
    ShowSharp(0, kCell, kCell);
    std::atomic<bool> announced = false;
    _CacheCeldas_GENERAL.SetCallbackRetry([&] { announced = true; });
    ASSERT_TRUE(Eventually([&] { return announced.load(); }));
    _CacheCeldas_GENERAL.SetCallbackRetry(nullptr);
    server->failing = false;
    ShowSharp(0, kCell, kCell);
    EXPECT_EQ(Grey(), GreySource::Grey(0));
    _CacheCeldas_GENERAL.firstRetryMs = usual;
}

TEST_F(CellCache, WhoWaitsForCellsAsksAFailingServerOnceForEach) {
    OpenViewer(4096, {.max_threads = 2});
    server->failing = true;
    Show(0, 256, 256, true);
    EXPECT_GT(server->reads, 16);
    // The square needs 16 cells at level 0, then 4 at level 1 and one each at levels 2 and 3.
    EXPECT_LE(server->reads, 16 + 4 + 1 + 1);  // and for the coarser ones in their stead
}

TEST_F(CellCache, ClosingDoesNotWaitForAServer) {
    OpenViewer(4096, {.max_threads = 2});
    server->hanging = true;
    Show(0, 256, 256);
    // Both readers have to be inside the source before the viewer closes; that running is still 2
    // afterwards shows that closing did not wait.
    ASSERT_TRUE(Eventually([&] { return server->running == 2; }));
    viewer = nullptr;
    EXPECT_EQ(server->running, 2);
    server->hanging = false;
    // The count falls to 1 once the source, which holds the other reference, has been destroyed.
    EXPECT_TRUE(Eventually([&] { return server.use_count() == 1; }));
}

TEST_F(CellCache, PanningClosingAndEvictingUnderBusyReaders) {
    Config->Mapa.Maximum_MegaRAM_Cache_Maps_v25 = 1;
    for (int round = 0; round < 10; round++) {
        OpenViewer(1 << 16, {.max_threads = round % 2 * 4});
        // % binds tighter than <<, so the side goes 256, 512, 1024, and steps of 300 mostly do not
        // line up with the cells.
        for (int step = 0; step < 10; step++) Show(step * 300, 256 << step % 3, 256);
        if (round % 3 == 0) TVisorVarnoGPSFormat_Cache::ClearCache();
    }
    ShowSharp(0, 256, 256);
    EXPECT_EQ(Grey(), GreySource::Grey(0));
}

TEST_F(CellCache, TilesComeBackFromDiskAndOnlyTilesAreDeletedThere) {
    Config->Directorios.use_cache_webmaps = true;
    Config->Directorios.CacheWebMaps = (files.Ruta() + "/").c_str();
    for (const char* other : {"letter.txt", "notes.extt", "grey-1-2.exti"}) files.Set(other, "mine");
    name = files / "grey.web";
    // Returns the reads of all visits so far, so an unchanged number means that the tile came from
    // disk.
    const auto readsAfterAVisit = [&](const char* definition) {
        files.Set("grey.web", definition);
        OpenViewer(kCell, {.usa_cache_disco = true});
        ShowSharp(0, kCell, kCell);
        EXPECT_EQ(Grey(), GreySource::Grey(0));
        return server->reads.load();
    };
    EXPECT_EQ(readsAfterAVisit("WEB=http://old/"), 1);
    EXPECT_EQ(readsAfterAVisit("WEB=http://old/"), 1);
    EXPECT_EQ(readsAfterAVisit("WEB=http://new/"), 2);
    files.Set("grey-0-0-0.extt", "png;");  // as earlier versions wrote it
    // The entry now names no address, and the tile is taken all the same.
    EXPECT_EQ(readsAfterAVisit("WEB=http://old/"), 2);
    DiskCacheRaster.Vacia_Disk_Cache();
    EXPECT_EQ(files.HowMany(), 4);
}

TEST_F(CellCache, WhatIsKeptForATripStaysWhateverIsSeenLater) {
    Config->Directorios.use_cache_webmaps = true;
    Config->Directorios.CacheWebMaps = (files.Ruta() + "/").c_str();
    Config->Directorios.MaxCacheWebMaps = -1;  // nothing fits
    name = files.Set("grey.web", "WEB=http://a/");
    OpenViewer(1024, {.usa_cache_disco = true});
    ShowSharp(0, kCell, kCell);
    EXPECT_TRUE(DiskCacheRaster.Keep(name, viewer->sourceMark, 0, 0, 0));
    EXPECT_FALSE(DiskCacheRaster.Keep(name, viewer->sourceMark, 0, 1, 1));
    // Visits the other 15 cells of the top row, which would push the first one out if it were not
    // kept.
    for (int left = kCell; left < 1024; left += kCell) ShowSharp(left, kCell, kCell);

    server->failing = true;
    OpenViewer(1024, {.usa_cache_disco = true});
    ShowSharp(0, kCell, kCell);
    EXPECT_EQ(Grey(), GreySource::Grey(0));
    DiskCacheRaster.Vacia_Disk_Cache();
    EXPECT_TRUE(std::filesystem::is_empty((files / "kept").c_str()));
}

TEST(CellsInSight, TheNearestBetweenTheEdgesOfTheView) {
    const vector2D lookingUp[5] = {
        {500000.5, 900000.5}, {0, 0}, {1e6, 0}, {500001, 899999}, {500000, 899999}};
    std::vector<TCapaDeCeldas_BASE::TCeldaPorPintar> cells;
    ASSERT_EQ(TCapaDeCeldas_BASE::DecideCeldasPintar3D(0, 999999, 0, 999999, cells, lookingUp, 1, 30), 30);
    EXPECT_TRUE(std::ranges::is_sorted(cells, {}, &TCapaDeCeldas_BASE::TCeldaPorPintar::dist));
    for (const auto& cell : cells) {
        EXPECT_TRUE(cell.y <= 900001 && cell.y > 899990) << cell.y;
        // The view widens by 500000 / 900000, about 0.56 columns a row, to either side; 0.6 and
        // one column more leave some room.
        EXPECT_LE(std::abs(cell.x - 500000), (900001 - cell.y) * 0.6 + 1);
    }
}

}  // namespace
