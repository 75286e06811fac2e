/*
 * Saves positions, comments and marked points into JPEG photos with TJpegExif and lets Exiftool,
 * an independent reader, tell what the files then hold. A test makes a photo with chosen tags,
 * opens it, changes tags in memory and writes them with Guarda. What has to stay is compared with
 * what was read before. The later tests feed damaged blocks and mutated files, which must be
 * refused or survived.
 */
#include "support/Mutations.h"
#include "view/charts/WithPhotos.h"

using testing::HasSubstr;

namespace {

class Exif : public WithPhotos {
protected:
    // All that a camera and an editor leave in a file.
    Path RichPhoto(const std::string& order) {
        // An ICC profile with nothing but its header of 128 bytes and a tag count of 0. The first
        // four bytes hold the whole length, 0x84 = 132; they need the explicit 4, as the literal
        // would end at its first null.
        std::string profile(132, '\0');
        profile.replace(0, 4, std::string("\0\0\0\x84", 4))
            .replace(12, 12, "mntrRGB XYZ ")
            .replace(36, 4, "acsp");
        Write(docs / "profile.icc", profile);
        return Photo(order + ".jpg", "-ExifByteOrder=" + order + TakenAfter(0) +
                                         "-Make=Maker -Orientation#=6 -InteropIndex=R98 -ImageWidth=320 "
                                         "-XMP:Title=Hut -ExposureTime=1/250 "
                                         "-XPTitle=Cima '-ThumbnailImage<=" +
                                         Photo("small.jpg", "", 160, 120).string() +
                                         "' '-ICC_Profile<=" + (docs / "profile.icc").string() + "'");
    }

    // Leaves out what saving a position may change: the GPS tags, Software, the data of the file
    // itself and the values Exiftool derives. Binary values are included, so the thumbnail and the
    // profile are compared too.
    static std::string OtherTags(const Path& file) {
        return Exiftool("-a -G1 -s -b -X --System:all --GPS:all --Composite:all --Software", file);
    }

    // From the last start-of-scan marker to the end. The thumbnail inside the Exif block has such
    // a marker of its own, so the first one found could be the wrong one.
    static std::string PictureOf(const std::string& file) { return file.substr(file.rfind("\xFF\xDA")); }

    TJpegExif tags;
};

TEST_F(Exif, APositionIsSavedAndAllElseStays) {
    for (const char* order : {"II", "MM"}) {
        SCOPED_TRACE(order);
        const Path file = RichPhoto(order);
        const std::string before = Bytes(file), others = OtherTags(file),
                          faults = Exiftool("-validate -warning -a", file);
        std::vector<uint8_t> thumbnail;
        ASSERT_TRUE(tags.Abre(file.c_str(), error, &thumbnail)) << error.c_str();
        EXPECT_EQ(std::string(thumbnail.begin(), thumbnail.end()), Bytes(docs / "small.jpg"));
        EXPECT_EQ(tags.GetOrientation(), 6);
        EXPECT_STREQ(tags.BuscaTag(EXIF_Main, TAG_XPTitle)->StrDescriptDatos(), "Cima");

        tags.GuardaCoordinates(TPuntoCoord(TPuntoGrados(18.4233, -33.9189, 120.5)));
        ASSERT_TRUE(tags.Guarda(file.c_str(), error)) << error.c_str();
        EXPECT_EQ(Exiftool("-T -c %+.5f -GPSLatitude -GPSLongitude -GPSAltitude# -Software", file),
                  "-33.91890\t+18.42330\t120.5\tVarnoGPS\n");
        EXPECT_EQ(OtherTags(file), others);
        EXPECT_EQ(Exiftool("-validate -warning -a", file), faults);
        EXPECT_EQ(PictureOf(Bytes(file)), PictureOf(before));

        // Once the file has its GPS tags, new values must take no more room. The altitudes differ
        // in sign, so their reference has to change as well.
        const size_t size = Bytes(file).size();
        for (const float altitude : {5.f, -10.f}) {
            tags.GuardaCoordinates(TPuntoCoord(TPuntoGrados(-70.5, 41.25, altitude)));
            ASSERT_TRUE(tags.Guarda(file.c_str(), error));
        }
        EXPECT_EQ(Bytes(file).size(), size);
        EXPECT_EQ(OtherTags(file), others);
        TPuntoCoord read;
        ASSERT_TRUE(tags.Abre(file.c_str(), error) && tags.GetCoordinates(read, error)) << error.c_str();
        EXPECT_NEAR(read.Lon(), -70.5, 1e-6);
        EXPECT_EQ(read.alt, -10);

        // An altitude of -9999 stands for none, so both altitude tags have to go rather than keep
        // the -10 from before.
        tags.GuardaCoordinates(TPuntoCoord(TPuntoGrados(1, 2, -9999)));
        ASSERT_TRUE(tags.Guarda(file.c_str(), error));
        EXPECT_EQ(Exiftool("-T -GPS:GPSAltitude -GPSAltitudeRef", file), "-\t-\n");
    }
}

TEST_F(Exif, TagsAreFoundBehindXmpAndAFileWithoutAnyGetsThem) {
    const Path file = Photo("a.jpg", "-XMP:Title=Hut");
    ASSERT_TRUE(tags.Abre(file.c_str(), error));
    EXPECT_TRUE(tags.Tags().empty());
    EXPECT_FALSE(tags.CancelMarkPoint());
    ASSERT_TRUE(tags.GuardaCoordinates(Place(2, 41)) && tags.Guarda(file.c_str(), error));
    EXPECT_EQ(Exiftool("-T -validate -warning -ExifImageWidth", file), "OK\t-\t320\n");
    tags.SetMarkPoint({100, 60});
    // The width goes from 400 to 200 and the height stays 300, so the mark at 100, 60 moves to 50,
    // 60.
    tags.Resize(400, 300, 200, 300);
    ASSERT_TRUE(tags.Guarda(file.c_str(), error));
    EXPECT_EQ(Exiftool("-T -u -Title -Exif_0x9d11", file), "Hut\t50 60\n");
    EXPECT_EQ(Exiftool("-s -ModifyDate -DateTimeOriginal -CreateDate", file), "");  // nobody knows it

    // An XMP segment put first: 2 bytes of marker and the 32 that its length field 0x0020 counts,
    // itself included. Abre must go on past it to the tags, and Guarda must leave it alone.
    const std::string xmp("\xFF\xE1\0\x20http://ns.adobe.com/xap/1.0/\0 ", 34);
    Write(file, Bytes(file).insert(2, xmp));
    TPointIG mark;
    ASSERT_TRUE(tags.Abre(file.c_str(), error) && tags.LeeMarkPoint(mark));
    ASSERT_TRUE(tags.CancelMarkPoint() && tags.Guarda(file.c_str(), error));
    EXPECT_EQ(Bytes(file).substr(2, xmp.size()), xmp);
    EXPECT_FALSE(tags.Abre(file.c_str(), error) && tags.LeeMarkPoint(mark));
}

TEST_F(Exif, AFormerPositionLeavesTheXmpPacketToo) {
    // Saving just a comment must leave the position in the XMP packet. Saving a position removes
    // latitude, longitude and altitude there, which would contradict the new ones, but neither
    // title nor direction. The shorthand style writes the same properties as XML attributes
    // instead of elements.
    const char* const both = "-T -XMP:GPSLatitude -XMP:Title -XMP:GPSImgDirection -GPS:GPSLatitude#";
    for (const char* style : {"", " -api Compact=Shorthand"}) {
        const Path file = Photo(
            "a.jpg", std::string("-Make=Maker -XMP:Title=Hut -XMP:GPSLatitude=42.5 -XMP:GPSLongitude=1.5 "
                                 "-XMP:GPSAltitude=100 -XMP:GPSImgDirection=88") +
                         style);
        ASSERT_TRUE(tags.Abre(file.c_str(), error));
        tags.SetTag(TTifTag::Comment("The position stays"));
        ASSERT_TRUE(tags.Guarda(file.c_str(), error));
        EXPECT_EQ(Exiftool(both, file), "42 deg 30' 0.00\" N\tHut\t88\t-\n");
        ASSERT_TRUE(tags.GuardaCoordinates(Place(2, 41)) && tags.Guarda(file.c_str(), error));
        EXPECT_EQ(Exiftool(both, file), "-\tHut\t88\t41\n");
        EXPECT_EQ(Exiftool("-T -XMP:GPSLongitude -XMP:GPSAltitude -warning", file), "-\t-\t-\n");
    }
}

TEST_F(Exif, CommentsAreReadAndWrittenInTheCodesOfTheStandard) {
    for (const char* order : {"II", "MM"})
        for (const char* comment : {"The hut", "Die alte Brücke über den Fluß", "Приют"}) {
            SCOPED_TRACE(std::string(order) + comment);
            const Path file = Photo("a.jpg", std::string("-ExifByteOrder=") + order +
                                                 " -Make=Maker '-UserComment=" + comment + "'");
            ASSERT_TRUE(tags.Abre(file.c_str(), error));
            EXPECT_STREQ(tags.BuscaTag(EXIF_Photo, TAG_UserComment)->StrDescriptDatos(), comment);
            // The comment by Exiftool is removed first, so what is read below was written by
            // Guarda.
            Exiftool("-UserComment=", file);
            ASSERT_TRUE(tags.Abre(file.c_str(), error));
            tags.SetTag(TTifTag::Comment(comment));
            ASSERT_TRUE(tags.Guarda(file.c_str(), error));
            EXPECT_EQ(Exiftool("-T -UserComment", file), std::string(comment) + "\n");
            EXPECT_EQ(Exiftool("-T -validate -warning -UserComment", file).find("omment"), std::string::npos);
            ASSERT_TRUE(tags.Abre(file.c_str(), error));
            EXPECT_STREQ(tags.BuscaTag(EXIF_Photo, TAG_UserComment)->StrDescriptDatos(), comment);
        }
}

TEST_F(Exif, WhatIsDamagedOrTooLargeIsNeverWritten) {
    using namespace std::string_literals;
    const std::string plain = Bytes(Photo("a.jpg"));
    // A little-endian TIFF block with one directory at offset 8: a count of 1, the entry of 12
    // bytes and a next offset of 0. That makes 26 = 0x1A bytes, so an entry that points to 0x1A
    // means what is appended to the block.
    const auto entry = [](const std::string& bytes) {
        return "II*\0\x08\0\0\0\x01\0"s + bytes + "\0\0\0\0"s;
    };
    // The count E9 03 is 1001 tags, low byte first. The last block makes a segment of 65516 bytes,
    // 19 short of what two length bytes can state.
    const struct {
        std::string block;
        const char* reason;  // null: it is written
    } cases[] = {
        {entry("\x99\x99\x0C\0\x01\0\0\0\x08\0\0\0"s), nullptr},  // a double
        {entry("\x25\x88\x04\0\x01\0\0\0\x1A\0\0\0"s) + "\x01\0"s + std::string(16, '\0'),
         nullptr},  // no position
        {"XX*\0\x08\0\0\0"s, "Error TIF header"},
        {"II*\0\x07\0\0\0\0\0"s, "Error 0th IFD Offset"},
        {"II*\0\x08\0\0\0\xE9\x03"s, "nombre tags exceed"},
        {entry("\x0F\x01\x63\0\x01\0\0\0\0\0\0\0"s), "Tagtype rang incorrecte"},
        {entry("\x69\x87\x04\0\x01\0\0\0\x08\0\0\0"s), "Error in EXIF header"},  // it points at itself
        {entry("\x0F\x01\x02\0\xFF\xFF\xFF\xFF\x08\0\0\0"s), "damaged"},
        {"II*\0\x08\0\0\0"s + std::string(65500, '\0'), "no room"},
    };
    for (const auto& [block, reason] : cases) {
        // The length counts its own two bytes and the six of the Exif signature.
        const size_t size = block.size() + 8;
        const std::string file =
            std::string(plain).insert(2, "\xFF\xE1"s + char(size >> 8) + char(size) + "Exif\0\0"s + block);
        Write(docs / "b.jpg", file);
        // The result of Abre isn't checked, because Guarda has to refuse by itself after a failed
        // reading. The error is emptied so that the text found below belongs to this case.
        tags.Abre((docs / "b.jpg").c_str(), error = "");
        EXPECT_EQ(tags.Guarda((docs / "b.jpg").c_str(), error), !reason) << error.c_str();
        EXPECT_THAT(error.c_str(), HasSubstr(reason ? reason : ""));
        EXPECT_EQ(Bytes(docs / "b.jpg") == file, reason != nullptr);
    }
    TFoto photo;
    ASSERT_TRUE(photo.Lee((docs / "a.jpg").c_str(), error));
    const std::string nowhere = docs / "none/a.jpg";
    EXPECT_FALSE(photo.GravateComo(nowhere.c_str(), error));
    EXPECT_THAT(error.c_str(), testing::StartsWith("The file " + nowhere + " can't be written"));
}

TEST_F(Exif, MutatedPhotosAreSurvived) {
    const std::string valid =
        Bytes(Photo("a.jpg", TakenAfter(0) + "-GPSLatitude*=41.5 -GPSLongitude*=2.5 -XPTitle=a", 16, 16));
    // A mutated photo may be refused. One that was read must bear the decoding of its thumbnail
    // and tags, and if it can be saved, the saved file must be readable.
    ForEachMutatedFile("m.jpg", valid, 150, [&](const TStringNomFitx& file) {
        TFoto photo;
        if (!photo.Lee(file, error)) return;
        photo.thumbnail.Picture();
        for (const TTifTag& tag : photo.exif.Tags()) tag.StrDescriptDatos();
        if (photo.GravateComo(file, error)) {
            EXPECT_TRUE(photo.Lee(file, error)) << error.c_str();
        }
    });
}

}  // namespace
