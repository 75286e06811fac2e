/*
 * Reads and writes workspaces: lists of files with their looks, a logbook and a view, either as
 * text with a value a line or as XML. Abre picks the format by extension and first character,
 * parses, resolves the names against the workspace's folder and then checks the camera.
 * GravateComo goes the other way on a copy: it drops what is gone, shortens the names and writes.
 * The two text methods must keep the same line order, and the XML ones share kListNames, which
 * runs parallel to Lists().
 */
#include "document/TPerfil.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <ranges>

#include "base/ErrorTexts.h"
#include "base/TCodePageHelper.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"

namespace {

// The versions of the text format, by what each one added.
enum TextVersion {
    // The values count on from 2, so WithSets, and with it kVersion, is 10. A new part of the
    // format goes at the end, with kVersion moved to it.
    WithRoutes = 2,
    WithMaps,
    WithWaypoints,
    WithUnusedName,
    WithPhotos,
    WithWaypointList,
    WithLogBook,
    With3DView,
    WithSets,
    kVersion = WithSets
};
constexpr int kFileDatum = 0;  // of the XML format's degrees
constexpr int kLastMode3D = 2;
// as Lists()
constexpr const char* kListNames[] = {"maps", "dems", "trks", "wpts", "rtes", "cjts", "photos"};

// Returns false for the caller to pass on. For GPX and TXT the error is left as it came.
bool UnknownFormat(const TStringNomFitx& file, DString& error) {
    if (!file.es_extension("GPX") && !file.es_extension("TXT"))
        error = DString("Unknown file format: ") << file;
    return false;
}

// Of those that can be opened again, without asking their server, which may sleep. One with a password isn't
// stored.
bool IsAddress(const TStringNomFitx& name) {
    const std::string_view address = name.View();
    for (const std::string_view scheme : {"http://", "https://", "ecwp://", "FTP1:/"})
        if (address.starts_with(scheme))
            return address.substr(0, address.find_first_of("/?#", scheme.size())).find('@') == address.npos;
    return false;
}

bool Exists(const TStringNomFitx& name) {
    return TFitxUtils::Verifica_Existencia_Archivo(name) || TFitxUtils::Verifica_Existencia_Carpeta(name);
}

// Of a map that is gone, "Andorra_2025.vmap", the downloader's newer "Andorra_2026.vmap".
TStringNomFitx NewestEdition(const TStringNomFitx& map) {
    constexpr std::string_view kAnyYear = "20??";  // other numbers are those of sheets
    std::string editions(map.View());
    // In "Andorra_2025.vmap" the dot is at 12, so the year starts at 8 and "_20" is looked for at
    // 7. With fewer than five characters before the dot the unsigned subtraction wraps round, and
    // the size test below catches it.
    const size_t year = std::min(editions.rfind('.'), editions.size()) - kAnyYear.size();
    // A map that still exists is kept, even if a newer edition lies beside it.
    if (year - 1 >= editions.size() || editions.compare(year - 1, 3, "_20") || Exists(map)) return map;
    editions.replace(year, kAnyYear.size(), kAnyYear);
    TStringNomFitx newest = map;
    // The names differ only in the two wildcard places, so comparing them as text compares the
    // years. The digit test drops matches such as "_20ab", and without a later year the name comes
    // back unchanged.
    for (TIteradorFitx edition(editions.c_str()); edition.Siguiente();)
        if (edition.View() > newest.View() &&
            edition.View().find_first_not_of("0123456789", year) == year + kAnyYear.size())
            newest = edition;
    return newest;
}

// ---- The text format: a value a line

class TextReader {
public:
    explicit TextReader(TFicheroZKV& file) : file_(file) {}
    bool damaged = false;

    DString Line() {
        DString line;
        file_.get_linea(line);
        return line;
    }
    void Name(TPerfil::Files& list) {
        if (const DString line = Line(); line.strlen()) list.push_back({line});
    }
    // Each name takes two bytes at least.
    void List(TPerfil::Files& list) {
        const DString line = Line();
        char* end = nullptr;
        // The bound stops a damaged count from starting a huge loop. The 1 added is for a last
        // line without its end: 5 bytes left, "a", "b" and "c" with two line feeds, allow (5 + 1)
        // / 2 = 3 names. Once set, `damaged` stays, and later lists add nothing.
        const long long count = std::strtoll(line.c_str(), &end, 10);
        damaged |= *end || count < 0 || count > (file_.FileSize64() - file_.PosActual64() + 1) / 2;
        for (long long i = 0; i < count && !damaged; i++) Name(list);
    }
    TPuntoCoord Lee_Punto() {
        // Separate declarators are evaluated from left to right, which keeps the lines in order;
        // as arguments of one call they might be read in another. A point that can't be parsed
        // comes back empty.
        const DString x = Line(), y = Line(), zone = Line();
        TPuntoUTM utm;
        DString error;
        return utm.Lee_X_Y(x, y, zone, error) ? TPuntoCoord(utm) : TPuntoCoord();
    }
    TPuntoCoord PointWithAltitude() {
        TPuntoCoord point = Lee_Punto();
        point.alt = float(std::atof(Line()));
        return point;
    }

private:
    TFicheroZKV& file_;
};

class TextWriter {
public:
    DString text;

    void Guarda_o_VOID(const DString& line) { text << (line.strlen() ? line.c_str() : "VOID") << "\r\n"; }
    // The value is passed as a double, so formats must be floating-point ones, for whole numbers
    // too: "%.0f" writes 10 as "10".
    void Number(const char* format, double value) { Guarda_o_VOID(DString().Dsprintf(format, value)); }
    void List(const TPerfil::Files& list) {
        Number("%.0f", double(list.size()));
        for (const TFitxPerfil& entry : list) Guarda_o_VOID(entry.name);
    }
    void Guarda_Punto(const TPuntoCoord& point) {
        TPuntoUTM utm;
        point.A_UTM(utm);
        DString x, y;
        utm.Str_X(x);
        utm.Str_Y(y);
        for (const DString& line : {x, y, utm.zona.Str()}) Guarda_o_VOID(line);
    }
};

// ---- The XML format

const TItemXML* Child(const TItemXML* item, std::string_view name) {
    // The first match wins. A null item gives null, so calls can be nested without a test between
    // them.
    for (int i = 0; item && i < item->Numero(); i++)
        if (item->at(i)->Nombre.View() == name) return item->at(i);
    return nullptr;
}

void Lee_Lista_xml(const TItemXML* item, TPerfil::Files& list) {
    for (int i = 0; item && i < item->Numero(); i++) {
        const TItemXML& file = *item->at(i);
        if (file.Nombre.View() != "file" || !*file["name"]) continue;
        TFitxPerfil& entry = list.emplace_back(file["name"]);
        // An attribute that is absent leaves the default of TFitxPerfil, which is why
        // Guarda_Path_xml can omit defaults.
        if (*file["visible"]) entry.visible = std::atoi(file["visible"]) != 0;
        if (*file["transp"]) entry.transparency = std::atoi(file["transp"]);
        entry.colour = file["color"];
        entry.main = std::atoi(file["main"]);
        entry.filter = file["filter"];
        if (*file["place"]) entry.place = std::atoi(file["place"]);
        for (int k = 0; k < file.Numero(); k++) {
            const TItemXML& about = *file.at(k);
            if (about.Nombre.View() == "hidden") entry.hiddenMembers.push_back(about["member"]);
            if (about.Nombre.View() == "removed") entry.removedMembers.push_back(about["member"]);
            // If a member is named twice, the last colour holds.
            if (about.Nombre.View() == "painted") entry.memberColours[about["member"]] = about["color"];
        }
    }
}

TPuntoCoord Lee_Punto_xml(const TItemXML* item) {
    if (!item || !*(*item)["x"] || !*(*item)["y"]) return {};
    const double lon = std::atof((*item)["x"]), lat = std::atof((*item)["y"]);
    // Written as a negated "within range" so that NaN, which fails every comparison, is refused
    // too.
    if (!(std::fabs(lon) <= 360 && std::fabs(lat) <= 90)) return {};
    TPuntoCoord point(TPuntoGrados(lon, lat));
    point.Convierte_Datum(kFileDatum, -1);
    if (!point.Verifica_NoAberrante()) return {};
    // Set after the datum conversion, which therefore can't alter the stored altitude.
    point.alt = float(std::atof((*item)["z"]));
    return point;
}

void Guarda_Path_xml(TItemXML& list, const TFitxPerfil& entry) {
    TItemXML& file = *list.NewItem("file");
    file.AddStr("name", entry.name, true);
    if (!entry.visible) file.AddInt("visible", 0, true);
    // -1 means that no transparency was set; 0 is a value of its own and is written.
    if (entry.transparency != -1) file.AddInt("transp", entry.transparency, true);
    if (entry.colour.strlen()) file.AddStr("color", entry.colour, true);
    if (entry.main) file.AddInt("main", entry.main, true);
    if (entry.filter.strlen()) file.AddStr("filter", entry.filter, true);
    if (entry.place >= 0) file.AddInt("place", entry.place, true);
    for (const std::string& member : entry.hiddenMembers)
        file.NewItem("hidden")->AddStr("member", member.c_str(), true);
    for (const std::string& member : entry.removedMembers)
        file.NewItem("removed")->AddStr("member", member.c_str(), true);
    for (const auto& [member, colour] : entry.memberColours) {
        TItemXML& painted = *file.NewItem("painted");
        painted.AddStr("member", member.c_str(), true);
        painted.AddStr("color", colour, true);
    }
}

// The point comes by value, as the conversion to the file's datum changes it. An empty point
// writes no item at all, which Abre_XCJT can tell from one that is there but unreadable.
void Guarda_Punto_xml(TItemXML& parent, const char* name, TPuntoCoord point, bool withAltitude) {
    if (!point.Rellenado()) return;
    TItemXML& item = *parent.NewItem(name);
    point.Convierte_Datum(-1, kFileDatum);
    // Eight decimals of a degree are about a millimetre on the ground.
    item.AddStr("x", DString().Dsprintf("%.8f", point.Lon()), true);
    item.AddStr("y", DString().Dsprintf("%.8f", point.Lat()), true);
    if (withAltitude) item.AddStr("z", DString().Dsprintf("%.8f", double(point.alt)), true);
}

}  // namespace

// The index also selects the name in kListNames and the flag in `hidden`, so all three change
// together. The pointers lead into this very object: a copy needs its own call. The logbook isn't
// among them, and loops over the lists pass it by.
std::array<TPerfil::Files*, TPerfil::kLists> TPerfil::Lists() {
    return {&maps, &elevations, &tracks, &waypoints, &routes, &sets, &photos};
}

// ---- Reading

bool TPerfil::Abre(const TStringNomFitx& name, DString& error) {
    *this = {};
    if (!name.es_extension("CJT") && !name.es_extension("PRF") && !name.es_extension("XCJT"))
        return UnknownFormat(name, error);
    TFicheroZKV file;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error)) return false;
    const bool isUtf8 = file.Lee_BOM();
    const long long start = file.PosActual64();
    // The content decides for CJT and PRF, since GravateComo writes CJT as XML while text files
    // can bear the same extension.
    const bool xml = name.es_extension("XCJT") || file.fgetc() == '<';
    if (!xml && !isUtf8) file.Codepage = TCodePageHelper::OldTexts;
    // Undoes the reading of the first character. The XML parser gets the file from its very start,
    // the text reader from behind the byte order mark.
    file.Posicionate64(xml ? 0 : start);
    DString reason;
    if (!(xml ? Abre_XCJT(file, reason) : Abre_CJT(file, reason))) {
        error = name.nom_fitx_ext() << ": " << reason;
        *this = {};
        return false;
    }
    // Must come before the comparison of file times below, which needs names that can be found
    // from here.
    Revisa_Relativos(name);
    CheckView();
    for (Files* const files : {&tracks, &sets})
        for (TFitxPerfil& track : *files) {
            std::error_code unknown;
            const auto saved = std::filesystem::last_write_time(track.name.c_str(), unknown);
            // A track saved after the workspace loses the colours stored here. If its time can't
            // be had, as for an address, they are kept.
            if (unknown || saved <= std::filesystem::last_write_time(name.c_str(), unknown)) continue;
            track.colour = "", track.memberColours.clear();  // the file knows newer ones
        }
    return true;
}

bool TPerfil::Abre_CJT(TFicheroZKV& file, DString& error) {
    TextReader in(file);
    const auto intact = [&] {
        if (in.damaged) error = PtrIdiomaDef->DudazUZI[20804];  // "The workspace is damaged."
        return !in.damaged;
    };
    in.damaged = file.eof();
    in.Name(maps);
    in.List(tracks);
    in.List(elevations);
    const DString versionLine = in.Line();
    // The oldest files end before the version line: they are complete with one map, the tracks and
    // the elevations, and have no view.
    if (in.damaged || !versionLine.strlen()) return intact();
    const int version = versionLine.atoi();
    // "This needs a newer version of the program"
    if (version > kVersion) return Fail(error, PtrIdiomaDef->DudazUZI[49]);

    const TPuntoCoord southWest = in.Lee_Punto(), northEast = in.Lee_Punto();
    // Both corners must be readable; half a rectangle is no view.
    viewValid = southWest.Rellenado() && northEast.Rellenado();
    if (viewValid) viewRect = {southWest, northEast};
    if (version >= WithRoutes) in.List(routes);
    if (version >= WithMaps) in.List(maps);
    if (version >= WithWaypoints) {
        for (TStringNomFitx& name : reserved) name = in.Line();
        // Versions 4 to 6 hold one waypoint file as a bare name, from 7 on there is a count with a
        // list.
        version >= WithWaypointList ? in.List(waypoints) : in.Name(waypoints);
    }
    if (version >= WithUnusedName) in.Line();
    if (version >= WithPhotos) in.List(photos);
    if (version >= WithLogBook) logBook.name = in.Line();
    // Ten lines follow, but only for a mode other than 0: two angles, then two points of four
    // lines each. Graba_CJT tests the same condition, or the sets after them would be read from
    // the wrong line.
    if (version >= With3DView && (mode3D = in.Line().atoi()) != 0) {
        tilt = float(std::atof(in.Line()));
        heading = float(std::atof(in.Line()));
        eye = in.PointWithAltitude();
        centre = in.PointWithAltitude();
    }
    if (version >= WithSets) in.List(sets);
    return intact();
}

bool TPerfil::Abre_XCJT(TFicheroZKV& file, DString& error) {
    TItemXML root("XCJT");
    if (!TGestorXML().Lee(file, root, error)) return false;
    // "The workspace is damaged."
    if (root.Nombre.View() != "XCJT") return Fail(error, PtrIdiomaDef->DudazUZI[20804]);
    for (size_t i = 0; i < std::size(kListNames); i++) {
        const TItemXML* const list = Child(&root, kListNames[i]);
        Lee_Lista_xml(list, *Lists()[i]);
        // Only an explicit "0" hides a list; one that is absent counts as shown.
        hidden[i] = list && (*list)["visible"] == std::string_view("0");
    }
    // The file lists the maps in the opposite order to memory; Graba_XCJT turns them round again.
    std::ranges::reverse(maps);
    if (const TItemXML* book = Child(Child(&root, "logbook"), "file")) logBook.name = (*book)["name"];

    const TItemXML* view = Child(&root, "view");
    if (!view) return true;
    const TItemXML* rect = Child(view, "rect");
    const TPuntoCoord southWest = Lee_Punto_xml(Child(rect, "p1")),
                      northEast = Lee_Punto_xml(Child(rect, "p2"));
    viewValid = southWest.Rellenado() && northEast.Rellenado();
    if (viewValid) viewRect = {southWest, northEast};
    mode3D = std::atoi((*view)["mode3D"]);
    tilt = float(std::atof((*view)["Xangle"]));
    heading = float(std::atof((*view)["Zangle"]));
    eye = Lee_Punto_xml(Child(view, "eye"));
    centre = Lee_Punto_xml(Child(view, "center"));
    // A camera that is given but unreadable spoils the view. If one of the two points is merely
    // absent, the rectangle stays valid and CheckView falls back to mode 0.
    if (Child(view, "eye") && Child(view, "center") && !(eye.Rellenado() && centre.Rellenado()))
        viewValid = false;
    return true;
}

// A camera that can't be is no view at all.
void TPerfil::CheckView() {
    if (!eye.Rellenado() || !centre.Rellenado()) {
        eye = centre = TPuntoCoord();
        mode3D = 0;
    } else if (!std::isfinite(eye.alt + centre.alt) ||
               (eye == centre && std::fabs(eye.alt - centre.alt) < 1)) {
        viewValid = false;
    }
    if (!std::isfinite(heading + tilt) || mode3D < 0 || mode3D > kLastMode3D) viewValid = false;
}

void TPerfil::Revisa_Relativos(const TStringNomFitx& file) {
    for (Files* list : Lists())
        for (TFitxPerfil& entry : *list) {
            // Undoes the coding of CodificaNomFitxs before the name is looked at.
            entry.name.DescodificaNomFitx();
            const bool isWhole = entry.name.Path_Absoluto();
            if (isWhole && Exists(entry.name)) continue;
            TStringNomFitx beside = entry.name == "." ? file.npath() : entry.name;
            // If "D:/maps/a.vmap" is gone and the workspace is in "E:/trip", "E:/trip/a.vmap" is
            // tried.
            if (isWhole) beside = entry.name.nom_fitx_ext();  // a copy, handed over with the workspace
            beside.Set_Path_del_Fitx(file);
            if (list == &maps || list == &elevations) beside = NewestEdition(beside);
            // If nothing is found the name stays as it was, so the entry isn't lost from the list.
            if (Exists(beside)) entry.name = beside;
        }
}

// ---- Writing

bool TPerfil::GravateComo(const TStringNomFitx& file, DString& error) const {
    TPerfil stored = *this;
    // Existence is checked before the names are coded: "." or a name without its path would no
    // longer lead to the file. Both steps change the copy only, and the open workspace keeps its
    // entries and full names.
    stored.Verifica_Existencia();
    stored.CodificaNomFitxs(file);
    if (file.es_extension("PRF")) return stored.Graba_CJT(file, error);
    if (file.es_extension("CJT") || file.es_extension("XCJT")) return stored.Graba_XCJT(file, error);
    return UnknownFormat(file, error);
}

// Changes only maps and elevations that are no longer at their place, as NewestEdition returns
// existing ones untouched.
void TPerfil::TakeNewEditions() {
    for (Files* list : {&maps, &elevations})
        for (TFitxPerfil& map : *list) map.name = NewestEdition(map.name);
}

// A disk that doesn't answer would hold up the program: it isn't asked for what is listed anyway.
void TPerfil::Verifica_Existencia() {
    for (Files* list : Lists())
        std::erase_if(*list, [](const TFitxPerfil& entry) {
            // The order of the tests matters: entries marked absent and addresses are kept before
            // Exists would touch the disk or network. An address marked absent gets no such pardon
            // and must still pass IsAddress.
            const bool absentFile = entry.absent && entry.name.strstr("://") < 0;
            return !entry.name.strlen() || !(absentFile || IsAddress(entry.name) || Exists(entry.name));
        });
}

void TPerfil::CodificaNomFitxs(const TStringNomFitx& file) {
    for (Files* list : Lists())
        for (TFitxPerfil& entry : *list)
            if (entry.name == file.npath())
                entry.name = ".";  // photos beside the workspace
            else if (!entry.name.Quita_Path_ifposible(file))
                entry.name.CodificaNomFitx();
}

// Stores names only: colours, filters, places and hidden or removed members don't fit this format.
bool TPerfil::Graba_CJT(const TStringNomFitx& name, DString& error) const {
    TextWriter out;
    // The place of the single map of the oldest files stays void, since all maps go into the later
    // list.
    out.Guarda_o_VOID("");
    out.List(tracks);
    out.List(elevations);
    out.Number("%.0f", kVersion);
    out.Guarda_Punto(viewRect.ExtremoSW());
    out.Guarda_Punto(viewRect.ExtremoNE());
    out.List(routes);
    out.List(maps);
    for (const TStringNomFitx& unused : reserved) out.Guarda_o_VOID(unused);
    out.List(waypoints);
    // The line that Abre_CJT reads and drops from version 5 on.
    out.Guarda_o_VOID("");
    out.List(photos);
    out.Guarda_o_VOID(logBook.name);
    out.Number("%.0f", mode3D);
    if (mode3D != 0) {
        for (const float angle : {tilt, heading}) out.Number("%.3f", angle);
        for (const TPuntoCoord& point : {eye, centre}) {
            out.Guarda_Punto(point);
            out.Number("%.1f", point.alt);
        }
    }
    out.List(sets);

    TFicheroZKV file;
    // Binary because the lines already end in "\r\n"; the whole text is built first and written in
    // one go.
    if (!file.Abre(name, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe, &error))
        return false;
    return file.CierraEx(file.PonTokenBin(out.text.c_str(), out.text.strlen()), &error);
}

bool TPerfil::Graba_XCJT(const TStringNomFitx& name, DString& error) const {
    // The copy is needed for the reversal, and because Lists() can't be called on a const object.
    TPerfil inFileOrder = *this;
    std::ranges::reverse(inFileOrder.maps);
    TItemXML root("XCJT");
    root.AddInt("version", kVersion, true);
    for (size_t i = 0; i < std::size(kListNames); i++) {
        const Files& files = *inFileOrder.Lists()[i];
        // An empty list gets no item, and its hidden flag isn't stored either. The pointer is null
        // only when the loop below has nothing to do.
        TItemXML* list = files.empty() ? nullptr : root.NewItem(kListNames[i]);
        if (list && hidden[i]) list->AddInt("visible", 0, true);
        for (const TFitxPerfil& entry : files) Guarda_Path_xml(*list, entry);
    }
    if (logBook.name.strlen()) Guarda_Path_xml(*root.NewItem("logbook"), logBook);

    TItemXML& view = *root.NewItem("view");
    view.AddInt("mode3D", mode3D, true);
    view.AddFloat("Xangle", tilt, 3, true);
    view.AddFloat("Zangle", heading, 3, true);
    // Without a valid view no rectangle is written, and on reading its absence makes viewValid
    // false again.
    if (viewValid) {
        TItemXML& rect = *view.NewItem("rect");
        Guarda_Punto_xml(rect, "p1", viewRect.ExtremoSW(), false);
        Guarda_Punto_xml(rect, "p2", viewRect.ExtremoNE(), false);
        Guarda_Punto_xml(view, "eye", eye, true);
        Guarda_Punto_xml(view, "center", centre, true);
    }
    return TGestorXML().Guarda(name, root, error);
}
