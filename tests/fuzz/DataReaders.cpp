/*
 * Feeds one input at a time to the program's parsers of images, archives, markup, settings,
 * scripts, tables and objects. Each function takes an Input, either as a file or as bytes in
 * memory, runs one parser on it and, where reading succeeded, usually goes on to use the result,
 * so that damage which only shows later is reached too. The errors that parsers report are
 * dropped, since bad input is expected here. DataReaders ties each function to the name by which
 * it is chosen.
 */
#include "base/TLectorFormulas.h"
#include "charts/photos/TFoto.h"
#include "commands/Commands.h"
#include "dem3d/objects/TObjeto3D.h"
#include "document/TPerfil.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/colours/TColorVariableParams.h"
#include "elements/fields/TCamposXML.h"
#include "elements/richtext/TVarnoRichTextFormatParser.h"
#include "files/archives/ArchiveReader.h"
#include "files/codecs/Compression.h"
#include "files/codecs/PacketBits.h"
#include "files/ini/IniText.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/markup/CJSON.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TDiccionarioZKV.h"
#include "formats/dbf/TDatosPRT.h"
#include "formats/dbf/TParserDBF.h"
#include "fuzz/Readers.h"
#include "script/TTokenCS.h"
#include "script/TVarnoScriptGrammarParser.h"

namespace {

constexpr int kReadBinary = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary;

// The bytes need not end in a zero, so they are copied into a string first. The text stops at the
// first zero byte: "ab", zero, "c" becomes "ab".
DString TextOf(const Input& in) { return DString(std::string(in.bytes).c_str()); }

// An image that claims to be large is only opened.
void OpenImage(const Input& in) {
    constexpr int kLargest = 1 << 24;
    TDibIGformat image;
    DString error;
    // 1 << 24 is 16777216. Above that, or for an image that says it is dynamic, the pixels are
    // left alone, so one input can't take up the time and memory of many.
    if (!image.Lee(in.file, error) || image.EsDinamico() || image.BitsSize() > kLargest) return;
    TColorIG colour;
    image.GetAllPixelsColor(colour);
    image.ConvertDIB_Bits(32);
}

void OpenSunRaster(const Input& in) {
    DString error;
    // Calls the raster reader directly, without the choice of format that Lee makes for the other
    // images.
    TDibIGformat().Lee_RAS(in.file, error, nullptr);
}

void OpenPhoto(const Input& in) {
    TFoto photo;
    DString error;
    if (!photo.Lee(in.file, error)) return;
    photo.thumbnail.Picture();
    for (const TTifTag& tag : photo.exif.Tags()) tag.StrDescriptDatos();
    // Written to the same path it was read from, so the input file may be different afterwards.
    photo.GravateComo(in.file, error);
}

void Unpack(const Input& in) {
    constexpr long long kMost = 1 << 20;
    ArchiveReader archive;
    DString error;
    if (!archive.Abre(in.file, error)) return;
    char block[4096];
    long long left = kMost;
    // left is shared by all entries, so the limit of 1048576 bytes holds for the whole archive and
    // not for each entry. The last block may pass it by up to 4095 bytes. After that, entries are
    // still opened and closed, but not read.
    for (const ArchiveEntry& entry : archive.Directory()->Entradas()) {
        if (!archive.OpenEntry(entry, error)) continue;
        for (long long count; left > 0 && (count = archive.Lee(block, sizeof block)) > 0;) left -= count;
        archive.CloseEntry(error);
    }
}

void UnpackBlock(const Input& in) {
    std::vector<unsigned char> room(1 << 16);
    // Goes in as the size of room, 65536 bytes, which the unpacked data must not exceed.
    int count = int(room.size());
    Desenzipa_MEM_MEM(in.bytes.data(), int(in.bytes.size()), room.data(), count);
}

void DecodeSeries(const Input& in) {
    TDecoderPacketBits bits(in.bytes.data(), int(in.bytes.size()));
    // One decoder serves all four rounds, so unsigned and signed series alternate with the two
    // other encodings on the same data.
    for (const bool isSigned : {false, true, false, true}) {
        TDecoderPacketBits::TSerieRead series;
        series.n = 50, series.sign = isSigned;
        bits >> series;
        bits.DecodificaShort4o20(), bits.Decodifica2o24dif(7);
    }
}

void ReadXml(const Input& in) {
    TItemXML root;
    DString error;
    if (TGestorXML().Lee(in.file, root, error)) Remove_HTML_Tags(root);
}

void ReadJson(const Input& in) {
    CJSON json;
    DString text;
    if (json.Parse(TextOf(in))) json.Print(text);
}

void ReadSettings(const Input& in) {
    IniText settings(in.bytes);
    std::string room;
    // Looked up in the settings as they came, before Set changes them; Texto then gives the
    // changed text.
    settings.Lee("General", "Language", room);
    settings.Set("General", "Language", "1");
    settings.Texto();
}

void ReadDictionary(const Input& in) {
    TDiccionarioZKV dictionary;
    DString error;
    dictionary.LeeFitx(in.file, error);
    // Runs whether or not the file was read to its end, so it must cope with an empty or partly
    // filled dictionary.
    dictionary.Saca_EspaciosTabs_AntesDespues();
}

void ReadMenu(const Input& in) {
    DString error;
    TVectorComandas().Lee_Vector_XML(in.file, error);
}

void ReadColours(const Input& in) {
    DString error;
    TColorVariableParams().LeeBin(in.file, error);
}

void ReadFields(const Input& in) {
    // This file lies over the bytes in memory; nothing is read from disk.
    TFicheroZKVdatos file(kReadBinary, in.bytes.data(), int(in.bytes.size()));
    DString error;
    TCamposXML().Lee_Props_XML(file, error);
}

// The constructor does the parsing, so the object is dropped at once.
void ReadPage(const Input& in) { TVarnoRichTextFormatParser(TextOf(in), 0, 0); }

void ReadScript(const Input& in) {
    try {
        // TXErrorScript is the normal answer to a bad script. Exceptions of other types leave this
        // function.
        TTokenCS root;
        TVarnoScriptGrammarParser::TokenString(in.bytes, root);
    } catch (const TXErrorScript&) {
    }
}

void ReadFormula(const Input& in) {
    TLectorFormulas formula;
    // The formula is worked out only if it could be prepared.
    if (formula.InitFormulaVars(TextOf(in))) formula.Lee_Escalar_Vars();
}

void OpenTable(const Input& in) {
    TParserDBF table;
    DString error, cell;
    if (!table.Abre(in.file, error, false)) return;
    constexpr int kMost = 100;
    // Cells are read column by column, up to 100 records each: 3 columns and 250 records give 300
    // reads. Cache_To_Ram comes after each column, so the first is read before any caching and the
    // later ones after it.
    for (int column = 0; column < table.columns.Numero(); column++) {
        for (int record = 0; record < std::min(table.Numero(), kMost); record++)
            table.GetValorCampo(record, column, cell);
        table.Cache_To_Ram(nullptr, -1);
    }
}

void OpenTemplate(const Input& in) { TDatosPRT().Lee_PRT(in.file); }

void OpenObject(const Input& in) {
    TObjeto3D object;
    DString error;
    object.Lee(in.file, error);
}

void OpenWorkspace(const Input& in) {
    TPerfil workspace;
    DString error;
    workspace.Abre(in.file, error);
}

}  // namespace

// The second value is the file name under which the input is stored, or null where the function
// uses only the bytes. Names that share a function differ in that file name or in the inputs kept
// for them: jpg and photo have the same file name but go through different classes.
std::vector<Reader> DataReaders() {
    return {
        {"bmp", "a.bmp", OpenImage},     {"vbmp", "a.vbmp", OpenImage},
        {"png", "a.png", OpenImage},     {"jpg", "a.jpg", OpenImage},
        {"gif", "a.gif", OpenImage},     {"ras", "a.ras", OpenSunRaster},
        {"photo", "a.jpg", OpenPhoto},   {"zip", "a.zip", Unpack},
        {"multifile", "a.zip", Unpack},  {"tar", "a.tar", Unpack},
        {"zlib", nullptr, UnpackBlock},  {"series", nullptr, DecodeSeries},
        {"xml", "a.xml", ReadXml},       {"json", nullptr, ReadJson},
        {"ini", nullptr, ReadSettings},  {"dictionary", "a.txt", ReadDictionary},
        {"menu", "a.vxml", ReadMenu},    {"colours", "a.hipcolrs", ReadColours},
        {"fields", nullptr, ReadFields}, {"html", nullptr, ReadPage},
        {"script", nullptr, ReadScript}, {"formula", nullptr, ReadFormula},
        {"dbf", "a.dbf", OpenTable},     {"prt", "a.prt", OpenTemplate},
        {"3di", "a.3di", OpenObject},    {"wrl", "a.wrl", OpenObject},
        {"cjt", "a.cjt", OpenWorkspace}, {"xcjt", "a.xcjt", OpenWorkspace},
    };
}
