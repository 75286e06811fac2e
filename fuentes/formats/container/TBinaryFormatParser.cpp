/*
 * Packs elements as records into zlib blocks and reads them back. On saving, AddObject serialises
 * each record into a memory block, full blocks are compressed into a staged file, and the stream
 * adapter collects the attachments met on the way. EndSave then commits that file, or makes it the
 * main entry of an archive with the attachments after it. Reading goes the other way: the header
 * gives the version, and ReadObject unpacks a new block when the current one has no objects left.
 */
#include "formats/container/TBinaryFormatParser.h"

#include "base/ErrorTexts.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/attachments/TContenedor.h"
#include "elements/filetypes/FileTypes.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "elements/richtext/TVarnoRichTextFormatParser.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/codecs/DeflateLimit.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/FileTransaction.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TRectCoord.h"
#include "waypoints/WaypointTexts.h"

namespace {

constexpr char kMagic[] = "VarnoGPS.BWPT", kMainEntry[] = "main.data",
               kBadBlock[] = "Error reading BWPT file";
constexpr int kUsualVersion = 10, kNewestVersion = 11, kBlockBytes = 65535;
constexpr int kEndMarker = 1, kBlockMarker = 2, kZlib = 1, kBinaryStream = 2;
constexpr int kReading = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary,
              kWriting = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary;

// The files that go into the archive, each once and under a name of its own.
class Attachments {
public:
    struct Entry {
        TStringNomFitx file;
        DString stored;
    };

    // A file met before gets the name it was given then, so a picture used by many elements is
    // packed once.
    void Name(const TStringNomFitx& file, DString& stored) {
        if (const auto known = places_.find(file.c_str()); known != places_.end()) {
            stored = entries[known->second].stored;
            return;
        }
        // Numbers go onto the wanted name, not onto the last attempt: after "_2" comes "_3", not
        // "_2_3".
        const TStringNomFitx wanted = stored;
        for (int number = 2; !taken_.insert(Key(stored)).second; number++) {
            TStringNomFitx numbered = wanted;
            numbered.StrcatNom(DString("_") << number);
            stored = numbered;
        }
        places_[file.c_str()] = entries.size();
        entries.push_back({file, stored});
    }

    std::vector<Entry> entries;

private:
    // Names that differ just in case count as equal, since many file systems would unpack them
    // over each other.
    static std::string Key(DString name) {
        name.A_Minusculas();
        return name.c_str();
    }

    std::map<std::string, size_t> places_;
    // The entry of the records is taken from the start, so an attachment called "main.data" gets a
    // number.
    std::set<std::string> taken_{kMainEntry};
};

class TFicheroStreamElementoGPS_BFP : public TFicheroStreamElementoGPS {
public:
    TFicheroStreamElementoGPS_BFP(TFicheroZKV& file, Attachments& attachments)
        : TFicheroStreamElementoGPS(file), attachments_(attachments) {}

    void MakeStoredNameUnique(const TStringNomFitx& file, DString& stored) override {
        attachments_.Name(file, stored);
    }

private:
    Attachments& attachments_;
};

// Packs one attachment. `readable` tells a file that can't be had from an archive that can't be written.
bool Store(TArchivoMultipleWrite& archive, const Attachments::Entry entry, Attachments& all, bool& readable,
           DString& error) {
    constexpr int kRgb565 = 565;
    const TTipoObjetoGPS kind = TipoExtension(entry.file, OBJ_Attachments, TA_None, true);
    TStringNomFitx stored = entry.stored;
    TFicheroZKV source;
    // A video is treated like a file that can't be opened: it is left out and listed, and the save
    // goes on.
    readable = kind != OBJ_Video && source.Abre(entry.file, kReading);
    if (!readable) return true;
    if (kind == OBJ_TextFile) {
        TVarnoRichTextFormatParser page(entry.file);
        VectorS<TStringNomFitx> pictures;
        page.ParseImgToBinayFile(entry.file, pictures);
        page.ToUTF8WithBom();
        // Name can append to the vector of entries and so move it, which is why `entry` is a copy.
        // The loop in WriteArchive reaches what is appended here.
        for (const TStringNomFitx& picture : pictures) {
            DString name = StoredAttachmentName(picture);
            all.Name(picture, name);
        }
        return archive.AddFile(entry.stored, page.Content(), page.ContentLenght(), stored, error);
    }
    TDibIGyMask picture;
    // Conversion is for a stored name with "vbmp" whose source has another format. In other cases,
    // or if the picture can't be decoded, the source is packed byte for byte.
    if (!stored.es_extension("vbmp") || entry.file.es_extension("vbmp") || !picture.Lee(entry.file, error))
        return archive.AddFile(entry.stored, source, "", error);
    picture.Bits_Per_Pixel() == 32 ? picture.ConvertDIB_16xAlpha(true) : picture.ConvertDIB_Bits(16, kRgb565);
    TFicheroZKVdatos converted(kWriting);
    int size = 0;
    if (!picture.Guarda_VBMP(converted, error)) return false;
    const FileBuffer bytes = converted.Cierra_Retornando_Ptr(size);
    return bytes && archive.AddFile(entry.stored, bytes.get(), size, stored, error);
}

}  // namespace

// ---- Writing

struct TBinaryFormatParserSave::State {
    TStringNomFitx target, staged;
    FileTransaction transaction;
    TFicheroZKV file;
    TFicheroZKVdatos block{kWriting, kBlockBytes};
    Attachments attachments;
    int version = kUsualVersion, objects = 0;

    // Writes the first bytes of the block, which hold `objects`, and keeps the rest.
    bool Guarda_Block_BWPT(int length) {
        // The whole block is copied out first, because the bytes after `length` then overwrite its
        // start. With 70000 bytes and a `length` of 60000, the last 10000 move to position 0 and
        // the block is cut to that size.
        std::vector<char> bytes(size_t(block.FileSize()));
        block.LeeBytesPos(0, bytes.data(), std::ssize(bytes));
        block.Posicionate(0);
        block.PonTokenBin(bytes.data() + length, std::ssize(bytes) - length);
        block.SetEndOfFile();
        int packedLength = 0;
        const FileBuffer packed = Enzipa_MEM_MEM(bytes.data(), length, packedLength);
        // Lee_Block_BWPT reads these fields in the same order. The exchange also resets the count
        // for the records to come.
        file << kBlockMarker << 0 << kZlib << packedLength << length << std::exchange(objects, 0);
        return packed && file.PonTokenBin(packed.get(), packedLength);
    }

    bool WriteArchive(DString& error) {
        TArchivoMultipleWrite archive;
        TStringNomFitx main = kMainEntry;
        if (!archive.Create(target, error) || !archive.AddFile(staged, main, error)) return false;
        DString left;
        for (size_t i = 0; i < attachments.entries.size(); i++) {  // pages add their pictures
            bool readable = true;
            if (!Store(archive, attachments.entries[i], attachments, readable, error)) return false;
            if (!readable) left << "\n" << attachments.entries[i].file;
        }
        if (!archive.CloseCreate(&error)) return false;
        // A picture that couldn't be decoded may have left a text here although its file was
        // packed, so it is cleared before the note.
        error = "";
        if (left.strlen()) AddNote(error, DString(WT_NotStored.c_str()) << left);
        return true;
    }
};

TBinaryFormatParserSave::TBinaryFormatParserSave(const TStringNomFitx& file)
    : state_(std::make_unique<State>()) {
    state_->target = file;
}

TBinaryFormatParserSave::~TBinaryFormatParserSave() = default;

bool TBinaryFormatParserSave::InitSave(TElementoGPS& owner, DString& error, const char* options, int count) {
    State& s = *state_;
    if (const char* option = options ? std::strstr(options, "/version=") : nullptr)
        s.version = std::atoi(std::strchr(option, '=') + 1);
    s.staged = s.transaction.Stage(s.target);
    if (!s.file.Abre(s.staged, kWriting))
        return TFicheroZKV::ComposeStringError(error, kWriting, s.target), false;
    TRectCoord extents;
    double west, south, east, north;
    owner.Incre_Extremos(extents);
    extents.Exporta_LatLon84(west, south, east, north);
    s.file << kMagic << s.version << float(west) << float(south) << float(east) << float(north) << count << 0
           << kBlockBytes;
    return true;
}

bool TBinaryFormatParserSave::AddObject(TElementoGPS& object, DString& error) {
    State& s = *state_;
    // The block is cut here if the record doesn't fit. At 60000 bytes a record of 10000 reaches
    // 70000, past 65535: the first 60000 are written with the count so far, and the record opens
    // the next block.
    const int before = s.block.PosActual();
    TFicheroStreamElementoGPS_BFP stream(s.block, s.attachments);
    stream.formato = kBinaryStream;
    stream.version = s.version;
    if (!object.GravaStream(stream)) return Fail(error, stream.error);
    bool written = s.block.PosActual() <= kBlockBytes || !s.objects || s.Guarda_Block_BWPT(before);
    s.objects++;
    // A record longer than a block isn't split: it gets a larger block of its own, with a count of
    // one.
    if (s.block.PosActual() > kBlockBytes) written = written && s.Guarda_Block_BWPT(s.block.PosActual());
    return written || CloseStaged(s.file, false, s.target, error);
}

bool TBinaryFormatParserSave::EndSave(DString& error) {
    State& s = *state_;
    // An empty block is not written, since the reader refuses a count of 0. Without objects the
    // end marker follows the header.
    const bool written = !s.objects || s.Guarda_Block_BWPT(s.block.PosActual());
    s.file << kEndMarker;
    if (!CloseStaged(s.file, written, s.target, error)) return false;
    return s.attachments.entries.empty() ? s.transaction.Commit(error) : s.WriteArchive(error);
}

// ---- Reading

TBinaryFormatParserRead::TBinaryFormatParserRead() = default;
TBinaryFormatParserRead::~TBinaryFormatParserRead() = default;

bool TBinaryFormatParserRead::OpenFileRead(const TStringNomFitx& file, DString& error) {
    name_ = file;
    TStringNomFitx entry = file;
    entry << kMainEntry;
    return file_.Abre(entry, kReading) || file_.Abre(file, kReading, &error);
}

bool TBinaryFormatParserRead::InitRead(TElementoGPS&, DString& error, TRectCoord& extents, int& count) {
    DString magic;
    file_ >> magic >> version_;
    if (magic == kMagic && version_ > kNewestVersion)
        return Fail(error, "VarnoGPS Binary file: version error.");
    float west, south, east, north;
    int reserved, blockBytes;
    file_ >> west >> south >> east >> north >> count >> reserved >> blockBytes;
    if (magic != kMagic || file_.eof() || count < 0)
        return Fail(error, "VarnoGPS Binary file: File is corrupted");
    // Four zeros stand for unknown extents, and the caller's stay as they were.
    if (west || south || east || north) extents.Importa_LatLon84(west, south, east, north);
    return true;
}

bool TBinaryFormatParserRead::Lee_Block_BWPT(DString& error) {
    int marker = 0, reserved, method, packedLength = 0, length = 0;
    file_ >> marker;
    // The empty text tells the callers of ReadObject an orderly end from a damaged block.
    if (marker == kEndMarker) return Fail(error, "");
    file_ >> reserved >> method >> packedLength >> length >> objectsLeft_;
    // The lengths are checked before memory is taken for them: the packed bytes must fit in the
    // rest of the file, and the block needs at least one byte for each object.
    const bool plausible = marker == kBlockMarker && packedLength > 0 &&
                           packedLength <= file_.FileSize64() - file_.PosActual64() &&
                           length >= objectsLeft_ && CanUnzipTo(packedLength, length) && objectsLeft_ > 0;
    std::vector<unsigned char> packed(plausible ? packedLength : 0);
    // The old reader was built on bytes_, which the resize may move, so it goes first.
    block_.reset();
    bytes_.resize(plausible ? length : 0);
    if (!plausible || !file_.LeeTokenBin(packed.data(), packedLength) ||
        !Desenzipa_MEM_MEM(packed.data(), packedLength, bytes_.data(), length)) {
        // With 0 left, a further ReadObject asks for a block and doesn't use the missing reader.
        objectsLeft_ = 0;
        return Fail(error, kBadBlock);
    }
    block_ = std::make_unique<TFicheroZKVdatos>(kReading, bytes_.data(), length);
    return true;
}

bool TBinaryFormatParserRead::ReadObject(TElementoGPS& object, DString& error) {
    if (!objectsLeft_ && !Lee_Block_BWPT(error)) return false;
    TFicheroStreamElementoGPS stream(*block_);
    stream.formato = kBinaryStream;
    stream.version = version_;
    stream.nom_fitx = name_;
    objectsLeft_--;
    // An empty text would look like the end of the file, so a failure without one gets the general
    // text.
    return object.LeeStream(stream) || Fail(error, stream.error.strlen() ? stream.error.c_str() : kBadBlock);
}
