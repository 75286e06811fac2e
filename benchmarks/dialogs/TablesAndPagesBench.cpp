/*
 * Times the import of a CSV table of a million lines, beside ogr2ogr, and the conversion and
 * painting of pages in two sizes. Html makes a page of the wanted length, the parser and RichPage
 * turn it into content, and PagePainter draws that. The benchmarks of the program's own code call
 * Prepare first, which loads fonts, language, datums and projections once. Tables and pages are
 * made before the clock starts.
 */
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "canvas/IDC_VarnoGPS.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/text/TFontRender.h"
#include "elements/fields/Fields.h"
#include "elements/richtext/PagePainter.h"
#include "elements/richtext/TVarnoRichTextFormatParser.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/textimport/ImportTxtWpt.h"
#include "formats/textimport/TSchemaImportDataGPS.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "waypoints/TBalizas.h"

// A table of a million lines is to be imported faster than ogr2ogr reads it. A page of 10 MB is to cost a
// hundred times what one of 100 KB does to convert, and the same to scroll.

namespace {

void Prepare() {
    static const bool kOnce = [] {
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, "/tmp", "/tmp", "/tmp", "/tmp");
        FontRender.Init();
        DString error;
        return TIdiomaDef::Init2(0, error) && Datums->Lee(error) && ListaProyecciones->Init(error);
    }();
    (void)kOnce;
}

struct Table {
    Table() {
        std::ofstream file(name);
        file << "name,lon,lat,alt\n";
        // Longitudes run from 0 to 9.96 and latitudes from 40 to 49.9. As 997 and 991 are primes,
        // a position comes back only after 988,027 lines, so nearly all of them differ.
        for (int i = 0; i < 1000000; i++)
            file << "wpt" << i << ',' << i % 997 * 0.01 << ',' << 40 + i % 991 * 0.01 << ',' << i % 3000
                 << '\n';
    }
    ~Table() { std::filesystem::remove(name); }
    // Set before the body of the constructor runs, though declared after it, so the file can be
    // opened by this name.
    const std::string name = "/tmp/bench-table-" + std::to_string(getpid()) + ".csv";
};

void ImportTable(benchmark::State& state) {
    Prepare();
    const Table table;
    TSchemaImportDataGPS schema;
    schema.separators = ",";
    // In the order of the table's columns: name, lon, lat, alt.
    for (const TEnumCampo field : {CAMPO_WaypointName, CAMPO_CoordX, CAMPO_CoordY, CAMPO_WaypointAltitude})
        schema.fields.Anyade(field);
    DString note;
    // The result belongs to the caller, so it is deleted here, within the clock.
    for (auto _ : state) delete ImportTxtWpt::Run(table.name.c_str(), schema, note);
}
BENCHMARK(ImportTable)->Unit(benchmark::kMillisecond)->Iterations(1);

void ImportTable_ogr2ogr(benchmark::State& state) {
    const Table table;
    // Without the two options ogr2ogr would take lon and lat for ordinary columns and make no
    // points of them.
    const std::string command =
        "ogr2ogr -f Memory none " + table.name + " -oo X_POSSIBLE_NAMES=lon -oo Y_POSSIBLE_NAMES=lat";
    for (auto _ : state)
        if (system(command.c_str())) state.SkipWithError("ogr2ogr failed");
}
BENCHMARK(ImportTable_ogr2ogr)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();

DString Html(int bytes) {
    DString html = "<html><body>";
    // Whole paragraphs are added until the length is reached, so the page is longer than asked by
    // less than one paragraph and the closing tags.
    while (html.strlen() < bytes)
        html << "<p>Some <b>bold</b> words that fill a line of the page, and <i>go on</i> in the next.</p>";
    return html << "</body></html>";
}

void ConvertPage(benchmark::State& state) {
    Prepare();
    const DString html = Html(int(state.range()));
    for (auto _ : state)
        benchmark::DoNotOptimize(RichPage::FromMarkup(TVarnoRichTextFormatParser(html, 0, 0).Content()));
}
BENCHMARK(ConvertPage)->Arg(100000)->Arg(10000000)->Unit(benchmark::kMillisecond);

void ScrollPage(benchmark::State& state) {
    Prepare();
    PagePainter painter(
        RichPage::FromMarkup(TVarnoRichTextFormatParser(Html(int(state.range())), 0, 0).Content()), "");
    const TRectIG area(0, 0, 600, 800);
    TDibIGrasterizable picture;
    picture.Crea(area.Ancho(), area.Alto());
    IDC_VarnoGPS dc;
    dc.width = float(area.Ancho());
    dc.height = float(area.Alto());
    dc.BeginPaint(picture);
    int offset = 0;
    // The offset wraps at what Paint returns less the height of the area, so the page has to be
    // taller than 800, or the remainder would have no valid divisor. Steps of 4,999 are more than
    // six areas, so a paint shares nothing with the one before unless the offset wraps.
    for (auto _ : state) offset = (offset + 4999) % (painter.Paint(dc, area, offset) - area.Alto());
    dc.EndPaint();
}
BENCHMARK(ScrollPage)->Arg(100000)->Arg(10000000)->Unit(benchmark::kMillisecond);

}  // namespace
