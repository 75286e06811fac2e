/*
 * Feeds the file code with what comes from outside: damaged bytes, file names of other systems,
 * and folders in which a program was killed while saving. The reader tests walk through one small
 * record, first whole and then in damaged variants. The path tests look for files by inexact names
 * and refuse names that lead out of a folder. The transaction tests replace several files
 * together, then lay out by hand what a dead process leaves and check what tidying finishes, keeps
 * or deletes.
 */
#include <gtest/gtest.h>

#include "files/folders/SafePaths.h"
#include "files/io/ByteReader.h"
#include "files/io/FileTransaction.h"
#include "files/io/Leftovers.h"
#include "support/KillWriter.h"
#include "support/Mutations.h"
#include "support/TestFolder.h"

namespace {

using namespace std::string_literals;

// A count of 2 in four bytes, lowest first, then two 16-bit numbers and a name with its closing
// zero. The s suffix keeps the zeros inside the string; a plain literal would end at the first
// one.
const std::string kRecord = "\2\0\0\0\1\2\3\4name\0"s;

TEST(ByteReader, ReadsBothOrdersAndFailsForGood) {
    ByteReader r(kRecord);
    EXPECT_EQ(r.Count(2), 2u);
    EXPECT_EQ(r.U16(), 0x0201);
    // The new order holds from the next read on: bytes 3 and 4 now give 0x0304, where the pair
    // before gave 0x0201.
    r.SetOrder(std::endian::big);
    EXPECT_EQ(r.U16(), 0x0304);
    EXPECT_EQ(r.ZeroEndedText(), "name");
    EXPECT_TRUE(r.Ok() && r.AtEnd());
    // Reading past the end answers 0 and makes the failure last: even going back to the start is
    // refused afterwards.
    EXPECT_EQ(r.U8(), 0);
    EXPECT_FALSE(r.Seek(0));

    ForEachMutation(kRecord, 200, [](const std::string& bytes) {
        ByteReader damaged(bytes);
        const size_t count = damaged.Count(2);
        // A damaged count may claim far more than there is, so Count must not answer more elements
        // than the bytes could hold. Callers can then reserve memory by it.
        EXPECT_LE(count * 2, bytes.size());
        damaged.Block(int64_t(count) * 2).I64();
        damaged.ZeroEndedText();
        EXPECT_LE(damaged.Position(), bytes.size());
    });
}

TEST(SafePaths, FindsFilesOfOtherSystems) {
    const TestFolder folder;
    const TStringNomFitx map = folder.Set("scan.map", ""), world = folder.Set("SCAN.Jgw", "");
    const TStringNomFitx image = folder.Set("Pictures/Scan.JPG", "");
    TStringNomFitx found;
    EXPECT_TRUE(FindSideFile(map, "JGW", found) && found.View() == world.View());
    EXPECT_TRUE(FindNamedFile(map, "pictures\\scan.jpg", found) && found.View() == image.View());
    // The drive and folder of another computer don't exist here, so the bare name is looked for
    // beside the map.
    EXPECT_TRUE(FindNamedFile(map, "D:\\Maps\\scan.jgw", found) && found.View() == world.View());
    EXPECT_FALSE(FindSideFile(map, "prj", found));
    const TStringNomFitx relief = folder.Set("scan.Tiff", "");
    EXPECT_TRUE(FindSideFile(map, "tif", found) && found.View() == relief.View());
}

TEST(SafePaths, OutsideNamesStayInTheirFolder) {
    const TestFolder folder;
    // The name "out/x" looks harmless but leads to /etc through this link, so comparing the text
    // of the paths isn't enough.
    std::filesystem::create_symlink("/etc", folder.Ruta() + "/out");
    TStringNomFitx joined;
    for (const char* name : {"", ".", "../x", "a/../../x", "..\\x", "/etc/x", "C:\\x", "a\nb", "out/x"})
        EXPECT_FALSE(JoinInside(folder / "", name, joined)) << name;
    // Two dots inside a name are no step upwards, and the file needn't exist yet.
    EXPECT_TRUE(JoinInside(folder / "", "new\\x..y", joined));
    EXPECT_EQ(joined.View(), folder.Ruta() + "/new/x..y");

    EXPECT_STREQ(PlainFileName("../a:b.gpx"), "a_b.gpx");
    EXPECT_STREQ(PlainFileName("x/.."), "_");
    // A name that is too long loses letters before its extension, not the extension itself.
    EXPECT_TRUE(PlainFileName(std::string(999, 'a') + ".gpx").View().ends_with("a.gpx"));
}

bool Replace(const TestFolder& folder, const std::vector<std::string>& names, const std::string& text) {
    FileTransaction transaction;
    // Each stream is a temporary that closes at the end of the statement, so the staged files are
    // complete before Commit.
    for (const std::string& name : names) std::ofstream(transaction.Stage(folder / name).c_str()) << text;
    transaction.Remove(folder / "a.prj");
    DString error;
    return transaction.Commit(error);
}

TEST(FileTransaction, ReplacesAllOrNone) {
    const TestFolder folder;
    // a.dbf is made a folder with a file in it, so no file can take its place. That lets the first
    // commit fail after other names were staged.
    for (const char* name : {"a.shp", "a.prj", "a.dbf/inside"}) folder.Set(name, "old");
    EXPECT_FALSE(Replace(folder, {"a.shp", "a.shx", "a.dbf"}, "new"));
    EXPECT_EQ(folder.Lee("a.shp"), "old");
    EXPECT_EQ(folder.HowMany(), 3);

    EXPECT_TRUE(Replace(folder, {"a.shp", "a.shx"}, "new"));
    EXPECT_EQ(folder.Lee("a.shp") + folder.Lee("a.shx"), "newnew");
    EXPECT_EQ(TargetOf(NameBeside("x/a.shp", Beside::New, 7)), "x/a.shp");
    // Still three files: a.shx came and a.prj went.
    EXPECT_EQ(folder.HowMany(), 3);

    // The file already holds "new", so that text must be there at whatever moment the writer is
    // killed.
    KillWriterAtRandom(
        10, [&] { Replace(folder, {"a.shp"}, "new"); }, [&] { EXPECT_EQ(folder.Lee("a.shp"), "new"); });
}

// On a card without links the old file is renamed away first.
TEST(FileTransaction, WhatAKilledProgramLeftIsFinishedOrGoesAfterADay) {
    const TestFolder folder;
    // Linux gives no process a number this high, so these files belong to a run that has ended.
    const std::string dead = "999999999-";
    folder.Set(".old-" + dead + "1-a.shp", "old");
    folder.Set(".new-" + dead + "1-a.shp", "new");
    folder.Set(".old-" + dead + "2-a.prj", "old");
    folder.Set("b.shp", "b");
    folder.Set(".new-" + dead + "3-b.shp", "half");
    folder.Set(".new-" + dead + "3-b.shp.$$$", "half");
    folder.Set(".new-" + std::to_string(getpid()) + "-4-b.shp", "running");
    folder.Set(".new-" + dead + "5-never.shp", "half");
    folder.Set(".old-" + dead + "6-first.shp", "");  // a first save, whose files were whole
    folder.Set(".new-" + dead + "6-first.shp", "1");
    folder.Set(".new-" + dead + "6-first.dbf", "2");
    folder.Set("b.shp.$$$", "half");
    folder.Set("never.trk.$$$", "half");
    TidyBeside(folder / "a.shp");
    // Set 1 had its new file ready and is finished with it. Set 2 had just the old a.prj, which
    // gets its name back.
    EXPECT_EQ(folder.Lee("a.shp") + folder.Lee("a.prj"), "newold");
    EXPECT_EQ(folder.Lee("first.shp") + folder.Lee("first.dbf"), "12");
    // Five files stand under their real names. The eight others are leftovers, which stay for now
    // because they are younger than a day.
    EXPECT_EQ(folder.HowMany(), 5 + 8);

    for (const auto& file : std::filesystem::directory_iterator(folder.Ruta()))
        last_write_time(file, file.last_write_time() - std::chrono::hours(25));
    TidyLeftovers(folder.Ruta());
    EXPECT_EQ(folder.HowMany(), 5 + 2);  // the running one's, and the part of a track that is nowhere else
    EXPECT_TRUE(folder.Has("never.trk.$$$"));
    // Set 5 has no .old- file beside it, unlike set 6, so its half-written file is dropped and not
    // given its name.
    EXPECT_FALSE(folder.Has("never.shp"));
}

}  // namespace
