// The small part of VRML 2.0 that is understood: each shape is one convex face, perhaps with a texture.
#include <algorithm>
#include <numbers>
#include <optional>

#include "dem3d/objects/TElementoObj3D.h"
#include "dem3d/objects/TObjeto3D.h"
#include "dem3d/objects/TTexturas3Di.h"
#include "files/TFicheroZKV.h"

namespace {

using Text = std::string_view;
// Cuts the text into named blocks and turns each Shape it reaches into a polygon. Lee_WRL joins
// the lines into one string, and ReaderVRML descends from block to block, each method taking the
// body found by the one above and cutting it with Lee_Bloque_WRML. All pieces are views into that
// string, which must outlive the reading. Refuse throws from any depth and Lee_WRL catches it,
// keeping the shapes finished so far.
constexpr Text kBlanks = " \t\r\n";

// The detail is passed with its size because a view has no terminating zero.
[[noreturn]] void Refuse(const char* reason, Text detail = "") {
    throw TXErrorObjeto3D{DString(reason).Anyade(detail.data(), detail.size())};
}

Text Trimmed(Text text) {
    // For a text of blanks alone the search gives npos, which min turns into the full size, so
    // everything goes. In the next line npos + 1 wraps to 0 and the result is empty.
    text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
    return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

std::vector<Text> Words(Text text, Text separators) {
    std::vector<Text> words;
    // Each round jumps over a run of separators to the next word, so "1, 2" cut at blanks and
    // commas gives "1" and "2" with nothing between. A last word with no separator behind it runs
    // to the end, since substr clips the count.
    for (size_t from = 0; (from = text.find_first_not_of(separators, from)) != Text::npos;
         from += words.back().size())
        words.push_back(text.substr(from, text.find_first_of(separators, from) - from));
    return words;
}

// Copied to a string because Datof needs a terminated text and the view goes on into the rest of
// the file.
double Number(Text word) { return Datof(std::string(word).c_str()); }

// The words behind `key`, up to the end of its line, list or quoted text.
std::vector<Text> WordsAfter(Text body, Text key) {
    const size_t at = body.find(key);
    // A missing key gives no words, which callers notice by testing for the exact count they need.
    if (at == Text::npos) return {};
    body.remove_prefix(at + key.size());
    return Words(body.substr(0, body.find_first_of("]\r\n\"")), kBlanks);
}

// A name, perhaps with a body in brackets.
struct Block {
    Text name, body;
};

// Takes the next block off the text. Brackets are counted line by line.
std::optional<Block> Lee_Bloque_WRML(Text& text) {
    text = Trimmed(text);
    if (text.empty()) return {};
    const Text line = text.substr(0, text.find('\n'));
    const size_t bracket = line.find_first_of("{[");
    // The name ends at the first blank or bracket, whichever comes first: "Shape {" and "Shape{"
    // both give "Shape".
    Block block{line.substr(0, std::min(line.find_first_of(kBlanks), bracket ? bracket : Text::npos)), {}};
    // Without a bracket on the same line the block is that line alone: "convex TRUE" gives the
    // name "convex" and an empty body.
    if (bracket == 0 || bracket == Text::npos) return text.remove_prefix(line.size()), block;

    // The opening bracket is already taken off, so its kind starts at one.
    ptrdiff_t curly = line[bracket] == '{', square = !curly;
    text.remove_prefix(bracket + 1);
    size_t end = 0;
    while (curly > 0 || square > 0) {
        if (end >= text.size()) Refuse("Syntax error VRML 5");
        // Searching from end + 1 passes over the newline that starts this piece; otherwise the
        // piece would be empty and the loop would not advance.
        const Text next = text.substr(end, text.find('\n', end + 1) - end);
        curly += std::ranges::count(next, '{') - std::ranges::count(next, '}');
        square += std::ranges::count(next, '[') - std::ranges::count(next, ']');
        end += next.size();
    }
    block.body = Trimmed(text.substr(0, end));
    text.remove_prefix(end);
    // Counting by whole lines can take in text behind the closing bracket. The bracket must
    // therefore be the last thing on its line, and is cut off just below.
    if (!block.body.ends_with('}') && !block.body.ends_with(']')) Refuse("Syntax error VRML 4");
    block.body = Trimmed(block.body.substr(0, block.body.size() - 1));
    return block;
}

// "word [ data ]"
Block Lee_Str_Corchetes_VMRL(Text text) {
    // Name and list are parted by exactly one blank: "point [ 0 0 1 ]" gives "point" and " 0 0 1
    // ".
    const size_t blank = text.find(' ');
    if (blank == 0 || blank == Text::npos) Refuse("syntax error 1 in data [");
    const Text list = text.substr(blank + 1);
    if (!list.starts_with('[') || !list.ends_with(']')) Refuse("syntax error 2 in data [");
    return {text.substr(0, blank), list.substr(1, list.size() - 2)};
}

std::vector<Text> PointWords(Text body, Text separators, size_t dimensions) {
    const Block list = Lee_Str_Corchetes_VMRL(body);
    if (list.name != "point") Refuse("Error 1 in Point [...]");
    std::vector<Text> words = Words(list.body, separators);
    // Callers step through the words by `dimensions` without further checks and rely on this: 12
    // words make four points in space, 10 are refused. An empty list passes.
    if (words.size() % dimensions) Refuse("Error 2 in Point [...] ");
    return words;
}

class ReaderVRML {
public:
    explicit ReaderVRML(TObjeto3D& object) : object_(object) {}

    void Read(Text text) {
        // Other blocks at this level are passed over, while inside a Shape an unknown name is
        // refused.
        while (const std::optional<Block> block = Lee_Bloque_WRML(text)) {
            if (block->name == "WorldInfo") Lee_WorldInfo_WRML(block->body);
            if (block->name == "Transform") Lee_Transform_WRML(block->body);
            if (block->name == "Shape") Lee_Shape_WRML(block->body);
        }
    }

private:
    void Lee_WorldInfo_WRML(Text body) {
        const std::vector<Text> words = WordsAfter(body, "entrypoint(WGS84):");
        // Wants exactly a number, "deg", a number and "deg"; anything else leaves the entry point
        // as it was.
        if (words.size() == 4 && words[1] == "deg" && words[3] == "deg")
            object_.entryPoint = {Number(words[0]), Number(words[2])};
    }

    void Lee_Translation_WRML(Text body) {
        // Without exactly three numbers the offset of the Transform before stays in force.
        if (const std::vector<Text> words = WordsAfter(body, "translation"); words.size() == 3)
            offset_ = {Number(words[0]), Number(words[1]), Number(words[2])};
    }

    void Lee_Transform_WRML(Text body) {
        // Comes before the shapes, because their points take the offset as they are read.
        Lee_Translation_WRML(body);
        // A body without "children" leaves an empty rest, so there is no block and the Transform
        // gives no shapes.
        Text rest = body.substr(std::min(body.find("children"), body.size()));
        const std::optional<Block> children = Lee_Bloque_WRML(rest);
        if (!children) return;
        if (children->name == "children") body = children->body;
        // Only shapes directly inside are read; a Transform within a Transform is passed over.
        while (const std::optional<Block> child = Lee_Bloque_WRML(body))
            if (child->name == "Shape") Lee_Shape_WRML(child->body);
    }

    void Lee_Shape_WRML(Text body) {
        // The face joins the object only after all its blocks are read, so a refused shape leaves
        // nothing behind.
        auto face = std::make_unique<TElementoPolygon3D>(&object_);
        face->colour = TColoresIG::LtGray;
        while (const std::optional<Block> block = Lee_Bloque_WRML(body)) {
            if (block->name == "appearance")
                Lee_Appearance_WRML(*face, block->body);
            else if (block->name == "geometry")
                Lee_Geometry_WRML(*face, block->body);
            else
                Refuse("unknown shape ", block->name);
        }
        object_.elements.push_back(std::move(face));
    }

    void Lee_Appearance_WRML(TElementoPolygon3D& face, Text body) {
        while (const std::optional<Block> block = Lee_Bloque_WRML(body)) {
            // A material is accepted but not read, so the face keeps its light grey.
            if (block->name == "texture")
                face.texture = Lee_Texturas_WRML(block->body);
            else if (block->name != "material")
                Refuse("unknown appearance ", block->name);
        }
    }

    TTextura3Di* Lee_Texturas_WRML(Text body) {
        constexpr Text kKey = "url \"";
        const size_t at = body.find(kKey);
        if (at == Text::npos) Refuse("Texture string not found");
        body.remove_prefix(at + kKey.size());
        // The name runs up to the closing quote.
        const std::string name(body.substr(0, body.find('"')));
        if (DString error; !object_.textures->ActivaTexturaBMP(name.c_str(), object_.file, false, 0, false,
                                                               error, object_.loadsTextures))
            Refuse(error);
        return object_.textures->TextActivada();
    }

    void Lee_Geometry_WRML(TElementoPolygon3D& face, Text body) {
        // These are accepted and ignored. As coordIndex is among them, the corners follow the
        // order in which the points are listed.
        constexpr Text kSkipped[] = {"convex", "normalPerVertex", "normalIndex", "coordIndex",
                                     "texCoordIndex"};
        while (const std::optional<Block> block = Lee_Bloque_WRML(body)) {
            if (block->name == "coord")
                face.points = Lee_PolyPoints_WRML(block->body);
            else if (block->name == "texCoord")
                face.textureCoordinates = Lee_PolyPoints2D_WRML(block->body);
            else if (block->name == "normal")
                Lee_Normal_WRML(block->body, face.normal);
            else if (!std::ranges::count(kSkipped, block->name))
                Refuse("unknown geometry ", block->name);
        }
    }

    std::vector<vector3D> Lee_PolyPoints_WRML(Text body) const {
        // Points are parted by blanks only, while texture coordinates below may have commas too.
        const std::vector<Text> words = PointWords(body, kBlanks, 3);
        std::vector<vector3D> points;
        for (size_t i = 0; i < words.size(); i += 3)
            points.push_back(vector3D(Number(words[i]), Number(words[i + 1]), Number(words[i + 2])) +
                             offset_);
        return points;
    }

    static std::vector<vector2D> Lee_PolyPoints2D_WRML(Text body) {
        const std::vector<Text> words = PointWords(body, " \t\r\n,", 2);
        std::vector<vector2D> points;
        for (size_t i = 0; i < words.size(); i += 2)
            points.emplace_back(Number(words[i]), Number(words[i + 1]));
        return points;
    }

    static void Lee_Normal_WRML(Text body, vector3D& normal) {
        const Block list = Lee_Str_Corchetes_VMRL(body);
        // A normal that isn't one vector of three numbers is ignored, and the face keeps the one
        // it had.
        if (const std::vector<Text> words = Words(list.body, kBlanks);
            list.name == "vector" && words.size() == 3)
            normal = {Number(words[0]), Number(words[1]), Number(words[2])};
    }

    TObjeto3D& object_;
    vector3D offset_{0, 0, 0};  // of the last Transform; it holds for all that follows
};

}  // namespace

bool TObjeto3D::Lee_WRL(const TStringNomFitx& name, DString& error, TMonitorProc*) {
    error = "";
    TFicheroZKV input;
    if (!input.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error)) return false;
    // Needed before the shapes are read, since textures are looked up with this name.
    file = name;
    Clear();
    std::string text;
    DString line;
    input.get_linea(line);  // the header
    while (input.get_linea(line), line.strlen()) text.append(line.View()) += '\n';

    auto upright = std::make_unique<TElementoPushTurn>(this);  // the file's y points upwards
    upright->SetPushMatrix(TMatriz4Giro(vector3D(1, 0, 0), std::numbers::pi / 2));
    elements.push_back(std::move(upright));
    bool read = true;
    try {
        ReaderVRML(*this).Read(text);
    } catch (const TXErrorObjeto3D& failure) {
        error = failure.message;
        read = false;
    }
    // Added after a failure too, so that the turn put first is always undone and doesn't reach
    // whatever is drawn next.
    elements.push_back(std::make_unique<TElementoPop>(this));
    pushes = 0;
    return read;
}
