/*
 * Loads point files from disk into trees or flat lists that the caller owns. Points of interest
 * are read folder by folder, recursively, while cameras come from a single folder without its
 * subfolders. Both go through ReadPoints, which answers null for whatever is to be skipped. A
 * camera folder is first listed whole by name, since each camera file then looks up its icon,
 * pictures and sounds in that list before its points get their signs.
 */
#include "document/collections/PoiFolders.h"

#include <map>

#include "base/FolderServices.h"
#include "base/TMonitorProc.h"
#include "document/FileNameIndex.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/attachments/TContenedor.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/folders/TIteradorFitx.h"

namespace {

constexpr float kZoomLimit = 5000;
constexpr int kMostCamerasWithTexts = 3000;

bool IsPicture(const TStringNomFitx& file) { return file.es_extension("bmp") || file.es_extension("png"); }
bool IsSound(const TStringNomFitx& file) {
    return file.es_extension("wav") || file.es_extension("ogg") || file.es_extension("mp3");
}

TStringNomFitx WithoutSlash(const TStringNomFitx& folder) {
    return folder.View().ends_with('/') ? TStringNomFitx(folder.npath()) : folder;
}

// Null stands for a file of another kind, one that fails to load and one without points alike, so
// callers need a single test. The extensions are tested first, which spares looking at the file
// itself.
std::unique_ptr<TBalizasPOIs> ReadPoints(const TStringNomFitx& name, bool cameras, TMonitorProc* monitor) {
    if (IsPicture(name) || IsSound(name) || name.es_extension("vlayb") ||
        FactsOfFile(name).kind != FileFacts::File)
        return nullptr;
    if (monitor) monitor->Process = name.nom_fitx_ext();
    // Has to be a named local: a temporary would end before LeeEx runs.
    const TElemsIO::Unattended askNothing;
    TMonitorProcHijo own(monitor, 0);
    auto file = std::make_unique<TBalizasPOIs>(cameras);
    DString error;
    try {
        if (!file->LeeEx(name, error, &own, false, nullptr) || !file->Numero()) return nullptr;
    } catch (...) {  // one damaged file doesn't cost the others
        return nullptr;
    }
    file->nombre = name;
    return file;
}

// ---- Points of interest

PoiFolders AnyadeSubCarpetaPOIS(const TStringNomFitx& folder, std::set<std::string>& seen,
                                TMonitorProc* monitor) {
    PoiFolders category{.path = folder, .subfolders = {}, .files = {}};
    // The resolved path is what counts, so a folder reached again through a link gives an empty
    // category, which the caller one level up drops. This is also what ends the recursion when
    // links form a circle.
    if (!seen.insert(ResolvedPath(folder)).second) return category;
    for (TIteradorFitx entry(TStringNomFitx(folder) << "*.*", monitor); entry.Siguiente();) {
        if (entry.IsFolder) {
            if (PoiFolders below = AnyadeSubCarpetaPOIS(entry, seen, monitor); !below.Empty())
                category.subfolders.push_back(std::move(below));
        } else if (auto file = entry.es_extension("txt") ? nullptr : ReadPoints(entry, false, monitor)) {
            file->Lee_Symbol_Global(entry);
            // Only points without a positive level of their own get the limit; cameras get it
            // regardless.
            for (TBaliza& point : *file)
                if (point.NivZoom.AsFloat() <= 0) point.NivZoom.Set(kZoomLimit);
            file->TeModifique();
            category.files.push_back(std::move(file));
        }
    }
    return category;
}

// ---- Speed cameras

using FilesByName = std::multimap<std::string, TStringNomFitx>;  // without folder and extension

// Attaches the sounds and pictures that go with the file; answers its own icon's file, if it has one.
TStringNomFitx AttachCompanions(TBalizasPOIs& file, const FilesByName& folder) {
    TContenedor& attached = *file.CreateContenedor();
    // Looks up the file's name plus a suffix: beside "spain.csv", the suffix "3" finds
    // "spain3.png" and "spain3.wav" alike, so each callback has to check the kind. Keys are
    // compared exactly, capitals included. With an empty suffix the camera file finds itself too,
    // and passes as neither picture nor sound.
    const auto forEach = [&](const char* suffix, const auto& take) {
        const auto [first, last] =
            folder.equal_range(std::string(file.nombre.nom_fitx_sinext().View()) + suffix);
        for (auto companion = first; companion != last; ++companion) take(companion->second);
    };
    TStringNomFitx icon;
    bool sound = false, picture = false;
    // With several pictures of this name the last one listed becomes the icon.
    forEach("", [&](const TStringNomFitx& name) {
        if (IsPicture(name)) icon = name;
        if (IsSound(name)) sound = attached.Anyade_Archivo(name, nullptr, TipoCont_Default);
    });
    forEach("3", [&](const TStringNomFitx& name) {
        if (!IsPicture(name)) return;
        // Only a substitute: a picture with the file's plain name, looked up before, takes
        // precedence.
        if (!icon.strlen()) icon = name;
        picture = attached.Anyade_Archivo(name, nullptr, TipoCont_Foto);
    });
    forEach("5", [&](const TStringNomFitx& name) {
        if (IsPicture(name)) attached.Anyade_Archivo(name, nullptr, TipoCont_Logo_Grande);
    });
    // Also reached when a companion was found but couldn't be attached.
    if (!sound) attached.LeeStr("red_alert.wav,0");
    if (!picture) attached.LeeStr("radar3.png,1,2");
    return icon;
}

// The sign of a speed limit that the file's name holds, else the plain camera.
DString IconByName(const DString& name) {
    constexpr int kLowest = 30, kHighest = 130, kStep = 10;
    // From the highest down, because a lower figure can be part of a higher one: "cam130" must
    // give 130, yet it also contains "30".
    for (int limit = kHighest; limit >= kLowest; limit -= kStep)
        if (const DString figure = DString() << limit; name.strstr(figure) >= 0) return figure;
    return "radar1";
}

// In the folder, else among the program's.
TDibIGyMask* CameraIcon(const DString& name, const FilesByName& files) {
    // Files are matched by name without extension, so a picture "80.png" in the folder replaces
    // the program's sign for 80.
    const auto [first, last] = files.equal_range(name.c_str());
    for (auto own = first; own != last; ++own)
        if (IsPicture(own->second)) return CacheBMP->Carga_DIB_nomfitx(own->second, false, false);
    return CacheBMP->Carga_DIB_dezip("radares.zip", name);
}

void PrepareCameras(TBalizasPOIs& file, const FilesByName& folder) {
    const TStringNomFitx own = AttachCompanions(file, folder);
    TDibIGyMask* plain =
        CameraIcon(own.strlen() ? own.nom_fitx_sinext() : IconByName(file.nombre.nom_fitx_sinext()), folder);
    // One icon for each speed, looked up the first time it occurs. Speed 0 is entered beforehand,
    // so cameras without a limit take the plain icon with no search.
    std::map<unsigned, TDibIGyMask*> signs{{0, plain}};
    for (TBaliza& camera : file) {
        if (camera.Radio.AsFloat() < 1) camera.Radio.Set(-1);
        camera.Categoria = TBaliza::kSpeedCameraCategory;
        camera.NivZoom.Set(kZoomLimit);
        camera.Modo.Show(ShowName, false);
        camera.Modo.Show(ShowCircle, false);
        // Exactly 3000 cameras still keep their texts and lose only the symbol's; from 3001 on all
        // strings go.
        if (file.Numero() > kMostCamerasWithTexts)
            camera.DeleteStrings();
        else
            camera.SetSubString(TBaliza::Symbol, "");
        const auto [sign, isNew] = signs.try_emplace(camera.Modo.Velocidad);
        // The key is the speed as stored, but the icon is named after its value in km/h, hence the
        // factor.
        if (isNew)
            sign->second = CameraIcon(DString() << sign->first * TModoPresentacion::kKmhPerSpeed, folder);
        camera.Modo.IconoFallido = false;
        // A speed without a sign stays in the map as null, so it isn't searched for again and its
        // cameras show the plain icon.
        camera.Icono = sign->second ? sign->second : plain;
    }
    file.ownIcon = plain;
    file.CompactaQ();
    file.TeModifique();
}

}  // namespace

PoiFolders ReadPoiFolder(const TStringNomFitx& folder, TMonitorProc* monitor) {
    std::set<std::string> seen;  // links may lead in a circle
    return AnyadeSubCarpetaPOIS(WithoutSlash(folder), seen, monitor);
}

PoiFolders ReadCameraFolder(const TStringNomFitx& folder, TMonitorProc* monitor) {
    PoiFolders cameras{.path = WithoutSlash(folder), .subfolders = {}, .files = {}};
    FilesByName files;
    // The list must be complete before the first file is prepared, since companions may come later
    // in the folder than the file they belong to.
    for (TIteradorFitx entry(TStringNomFitx(cameras.path) << "*.*", monitor); entry.Siguiente();)
        if (!entry.IsFolder) files.emplace(entry.nom_fitx_sinext().c_str(), entry);
    for (const auto& [key, name] : files) {
        // What has been read up to the stop is still returned.
        if (TMonitorProc::HayStop(monitor)) break;
        if (auto file = ReadPoints(name, true, monitor)) {
            PrepareCameras(*file, files);
            cameras.files.push_back(std::move(file));
        }
    }
    return cameras;
}
