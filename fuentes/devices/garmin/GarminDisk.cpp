/*
 * Reads the XML description on a Garmin unit and uses it to find what can be downloaded and where
 * uploads go. Lee_GarminDevices_xml has to run first: it fills five lists of folders, by kind of
 * data and direction, which the reading and writing methods only consult. Downloads collect files
 * from these lists and append elements to the caller's vectors; uploads choose one entry with
 * Target and leave naming and saving to WriteToUnit. While the lists are empty, downloads add
 * nothing and uploads throw.
 */
#include "devices/garmin/GarminDisk.h"

#include "base/ErrorTexts.h"
#include "devices/TEventoGPSMonitor.h"
#include "devices/TProtocolo.h"
#include "devices/UnitFiles.h"
#include "devices/garmin/RecordFields.h"
#include "files/folders/SafePaths.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "formats/sentences/TErrorPr.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace garmin {
namespace {

// The elements of one kind in a GPX file, which may hold all kinds.
template <class Element>
void ReadGpx(const TStringNomFitx& file, VectorP<Element>& list, TEventoGPSMonitor& monitor) {
    monitor.ThrowIfCancelled();
    monitor.Mensaje_Usuario(DString("scanning: ") << file);
    TGestorGPXvarno reader;
    reader.merge = false;
    VectorP<TElementoGPS> read;
    DString error;
    if (!reader.Lee(file, file, read, error)) return NoteUnreadable(file, monitor);
    // Here the file was read in spite of the damage, so what it gave is kept and the error text
    // only becomes a note.
    if (reader.damaged) monitor.AddNote(NoteText(error));
    for (int i = 0; i < read.Numero(); i++) {
        auto* element = dynamic_cast<Element*>(&read[i]);
        if (!element) continue;
        // Taken out without a shift or a delete: `i` still fits the elements after it, and `list`
        // holds the pointer from here on.
        read.Elimina_sinDesp_sinDelete(i);
        list.Anyade(element);
        // Without a folder in the name, saving the element later can't write to the unit. One
        // without a name gets that of the file.
        const DString name = element->nombre.nom_fitx_ext();
        element->nombre = name.strlen() ? name : file.nom_fitx_sinext();
        element->bits.nuevo = true;
    }
}

}  // namespace

// ---- The description

bool GarminDisk::FindDescription(const TStringNomFitx& root, TStringNomFitx& file) {
    return FindOnUnit(root, "Garmin/GarminDevice.xml", file);
}

// Starts from an empty object, so that a second call can't mix two units. `read_` turns true only
// at the end, hence IsRead answers false after a failure.
bool GarminDisk::Lee_GarminDevices_xml(const TStringNomFitx& root) {
    *this = {};
    TStringNomFitx file;
    TItemXML device("Device");
    if (DString error; !FindDescription(root, file) || !TGestorXML().Lee(file, device, error)) return false;
    serial_ = device["Id"];
    if (const TItemXML* item = device.Busca_Item("Model"))
        model_ = (*item)["Description"], software_ = (*item)["SoftwareVersion"];
    const TItemXML* storage = device.Busca_Item("MassStorageMode");
    // A unit without a MassStorageMode section still counts as read; its lists just stay empty.
    for (int i = 0; storage && i < storage->Numero(); i++) {
        const TItemXML& type = (*storage)[i];
        // Only the File items within a DataType matter, and they are passed on together with the
        // name of that DataType.
        for (int j = 0; type.Nombre == "DataType" && j < type.Numero(); j++)
            if (type[j].Nombre == "File") Lee_Item_File_XML(type["Name"], type[j], root);
    }
    return read_ = true;
}

void GarminDisk::Identify(TDatosVersionGPS& version) const {
    version.serial = serial_;
    version.name = model_;
    // A number without a point counts hundredths: "320" becomes "3.20". An empty text counts as 0,
    // which SoftwareText turns back into an empty one.
    version.software = software_.strstr(".") < 0 ? SoftwareText(software_.atoi()) : software_;
    version.version = model_.strlen() || software_.strlen() ? DString(model_) << " " << software_ : DString();
}

void GarminDisk::Lee_Item_File_XML(const DString& dataType, const TItemXML& file,
                                   const TStringNomFitx& root) {
    struct Use {
        const char* dataType;
        const char* direction;
        TFileTypeGarminUSB GarminDisk::*type;
    };
    // Each row leads from a data type and a direction to one list, and what fits no row is
    // ignored. GPSData and FIT_TYPE_6 share their lists, so an entry's extension has to tell GPX
    // from FIT later on.
    static constexpr Use kUses[] = {
        {"GPSData", "InputToUnit", &GarminDisk::gpx_a_unidad},
        {"GPSData", "OutputFromUnit", &GarminDisk::gpx_de_unidad},
        {"FIT_TYPE_6", "InputToUnit", &GarminDisk::gpx_a_unidad},
        {"FIT_TYPE_6", "OutputFromUnit", &GarminDisk::gpx_de_unidad},
        {"FitnessCourses", "InputToUnit", &GarminDisk::cursos_a_unidad},
        {"FIT_TYPE_4", "OutputFromUnit", &GarminDisk::fit_de_unidad},
        {"FitnessHistory", "OutputFromUnit", &GarminDisk::historial_de_unidad},
    };
    const TItemXML* location = file.Busca_Item("Location");
    if (!location) return;
    // The folder is the root of the volume unless a path follows.
    Entry entry{root, (*location)["BaseName"], (*location)["FileExtension"]};
    const std::string_view path = (*location)["Path"], direction = file["TransferDirection"];
    if (!path.empty() && !PathOnUnit(root, path, entry.folder)) return;
    // The extension becomes part of file names, so one that PlainFileName would have to change
    // rules the entry out.
    if (PlainFileName(entry.extension.View()) != entry.extension) return;
    // "InputOutput" fits both directions: a GPSData file marked so goes into gpx_a_unidad and
    // gpx_de_unidad. Entries already in a list are left out, or ReadTracks would read their folder
    // twice.
    for (const Use& use : kUses) {
        TFileTypeGarminUSB& type = this->*use.type;
        if (dataType == use.dataType && (direction == use.direction || direction == "InputOutput") &&
            !std::ranges::count(type, entry))
            type.push_back(entry);
    }
}

// ---- Reading

std::vector<TStringNomFitx> GarminDisk::FilesOf(const Entry& entry) {
    // Hand-helds keep the running track and the archived ones in folders below, which no description names.
    if (!entry.baseName.strlen()) return FilesOnUnit(entry.folder, entry.extension, true);
    // An entry with a base name stands for one file, such as "Current.gpx", and is looked for in
    // its own folder only.
    TStringNomFitx file;
    if (!FindOnUnit(entry.folder, (DString(entry.baseName) << "." << entry.extension).View(), file))
        return {};
    return {file};
}

// Lists the files that come from the unit before those in the folders for uploads. Both lists may
// name the same folder, as after "InputOutput", so a path already found isn't added again.
std::vector<TStringNomFitx> GarminDisk::GpxFiles(bool withThoseSent) const {
    std::vector<TStringNomFitx> files;
    for (const TFileTypeGarminUSB* type : {&gpx_de_unidad, &gpx_a_unidad})
        for (const Entry& entry : *type)
            if (!entry.extension.Strcmpi("GPX") && (withThoseSent || type == &gpx_de_unidad))
                for (const TStringNomFitx& file : FilesOf(entry))
                    if (!std::ranges::count(files, file)) files.push_back(file);
    return files;
}

void GarminDisk::ReadTracks(VectorP<TVolGPS>& tracks, TEventoGPSMonitor& monitor) const {
    const auto readFolders = [&](const TFileTypeGarminUSB& type) {
        for (const Entry& entry : type)
            for (const TStringNomFitx& file : FilesOnUnit(entry.folder, entry.extension)) {
                monitor.Mensaje_Usuario(DString("scanning: ") << file);
                // The track is handed over only if it was read; otherwise it is freed here and the
                // loop goes on with the next file.
                if (auto track = std::make_unique<TVolGPS>(); ReadFromUnit(*track, file, monitor))
                    tracks.Anyade(track.release());
            }
    };
    readFolders(historial_de_unidad);
    readFolders(fit_de_unidad);
    // Leaves out GPX files that lie only in upload folders, while waypoints and routes are read
    // from there too.
    for (const TStringNomFitx& file : GpxFiles(false)) ReadGpx(file, tracks, monitor);
    readFolders(cursos_a_unidad);
}

void GarminDisk::ReadWaypoints(VectorP<TBalizas>& files, TEventoGPSMonitor& monitor) const {
    for (const TStringNomFitx& file : GpxFiles(true)) ReadGpx(file, files, monitor);
}

void GarminDisk::ReadRoutes(VectorP<TRuta>& routes, TEventoGPSMonitor& monitor) const {
    for (const TStringNomFitx& file : GpxFiles(true)) ReadGpx(file, routes, monitor);
}

// ---- Writing

// The entry of that extension, else one for GPX, else the first. In FIT files units take only courses, which
// aren't written here.
const GarminDisk::Entry& GarminDisk::Target(const TFileTypeGarminUSB& type, const char* extension) {
    // The order of `wanted` decides before the order of the list: with FIT, GPX and TCX entries,
    // "TCX" finds the third, and without that one GPX is taken. The reference points into the
    // list, so it holds only until the description is read again.
    for (const char* wanted : {extension, "GPX"})
        for (const Entry& entry : type)
            if (!entry.extension.Strcmpi(wanted)) return entry;
    // Reached when neither extension is there. If FIT entries are all that remains, or the list is
    // empty, the error below is thrown.
    for (const Entry& entry : type)
        if (entry.extension.Strcmpi("FIT")) return entry;
    // "The GPS has no folder"
    throw_TErrorPr(false, PtrIdiomaDef->Comunicaciones[22109], "");
}

void GarminDisk::Write(const TVolGPS& track, TEventoGPSMonitor& monitor) const {
    // The GPX list serves only for units that name no folder for courses.
    const Entry& target = Target(cursos_a_unidad.empty() ? gpx_a_unidad : cursos_a_unidad, "TCX");
    WriteToUnit(track, target.folder, target.extension, monitor);
}

void GarminDisk::Write(const TBalizasBase& waypoints, TEventoGPSMonitor& monitor) const {
    const Entry& target = Target(gpx_a_unidad, "GPX");
    WriteToUnit(waypoints, target.folder, target.extension, monitor);
}

void GarminDisk::Write(const TRuta& route, TEventoGPSMonitor& monitor) const {
    const Entry& target = Target(gpx_a_unidad, "GPX");
    WriteToUnit(route, target.folder, target.extension, monitor);
}

}  // namespace garmin
