/*
 * Checks reading, writing and naming of spectrum files in the supported formats. Spectra go to
 * disk and back through WriteAndRead, while foreign or damaged content is handed to ParseSpectrum
 * as a string, without a file. Reading yields a spectrum, a message or both: a message together
 * with a spectrum means that the part before the trouble was kept. GanilFile builds the binary
 * sample that several tests share, whole, cut short or with a false width.
 */
#include "platform/files.h"
#include "plotdata/contents/countgrid.h"
#include "spectra/files/spectrumfile.h"

#include "testexperiment.h"

#include <gmock/gmock.h>

using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct SpectrumFiles : TestExperiment {
    // The format follows from the ending of the name. Both messages must be empty, and value()
    // throws if nothing was read, so a failure can't pass on an empty spectrum.
    Spectrum WriteAndRead(const Spectrum& spectrum, const std::string& name)
    {
        const SpectrumWriting writing = WriteSpectrum(spectrum, folder + "/" + name);
        EXPECT_TRUE(writing.written);
        const SpectrumReading reading = ReadSpectrum({spectrum.dimension, folder + "/" + name});
        EXPECT_EQ(writing.message + reading.message, "");
        return reading.spectrum.value();
    }
};

// Writes the lowest byte first: 1099 in two bytes becomes 4B 04. A string that is too short grows,
// and a gap before the offset is filled with spaces.
void PutBytes(std::string& bytes, size_t offset, unsigned value, int count)
{
    if (bytes.size() < offset + count) bytes.resize(offset + count, ' ');
    for (int i = 0; i < count; ++i) bytes[offset + i] = static_cast<char>(value >> 8 * i);
}

// Three rows of 500 cells that hold their own numbers.
std::string GanilFile(unsigned columns = 500)
{
    std::string bytes(260, ' ');
    bytes.replace(50, 4, "E_DE").replace(210, 3, "TOF");
    size_t offset = 106;
    // Six numbers of four bytes each, at 106, 110 and so on to 126: columns, rows, first x, first
    // y, last x, last y. 500 columns from 100 to 1099 are 2 wide.
    for (unsigned field : {columns, 3u, 100u, 7u, 1099u, 9u})
        PutBytes(bytes, std::exchange(offset, offset + 4), field, 4);
    for (unsigned cell = 0; cell < 1500; ++cell) {
        // Two filler bytes follow every 1024 cells, here once, so the whole is 260 + 3000 + 2 =
        // 3262 bytes long.
        if (cell == 1024) bytes += "\x7f\x7f";
        PutBytes(bytes, bytes.size(), cell, 2);
    }
    return bytes;
}

}  // namespace

TEST_F(SpectrumFiles, EveryFormatGivesBackCountsAndTheAxesThatItHolds)
{
    // The first axis has whole centres in steps of 2, the second a step of 0.3 / 700, which
    // formats with whole-numbered limits can't hold.
    const SpectrumAxis whole = SpectrumAxis::OfCentres(700, -800, 598), narrow = SpectrumAxis::OfEdges(700, 2.45, 2.75);
    const SpectrumAxis y = SpectrumAxis::OfCentres(5, 10, 14);
    // The flags say whether a format brings back each of the two x axes; largest is a count that
    // it can still store, 32767 for signed 16 bits.
    const struct { int dimension; const char* name; bool holdsWhole, holdsNarrow; double largest; } cases[] = {
        {1, "a.txt", true, true, 12345678}, {1, "a.SPA", false, false, 12345678}, {1, "a.1D", true, false, 12345678},
        {1, "a.root", true, true, 12345678}, {2, "a.dat", true, true, 12345678}, {2, "noextension", true, true, 40000},
        {2, "a.spa", false, false, 12345678}, {2, "a.grd", true, true, 12345678}, {2, "a.2d;1", true, false, 32767},
        {2, "a.root", true, true, 12345678}};
    for (const auto& c : cases)
        for (const SpectrumAxis* x : {&whole, &narrow}) {
            SCOPED_TRACE(std::string(c.name) + (x == &whole ? " whole" : " narrow"));
            Spectrum made = c.dimension == 1 ? Spectrum(*x) : Spectrum(*x, y);
            for (size_t i = 0; i < made.counts.size(); ++i) made.counts[i] = i % 3 ? double(i % 977) : 0;
            // The largest count sits in both corners, so a shift or a lost last cell shows up.
            made.counts.front() = made.counts.back() = c.largest;
            const Spectrum read = WriteAndRead(made, c.name);
            EXPECT_EQ(read.counts, made.counts);
            const bool held = x == &whole ? c.holdsWhole : c.holdsNarrow;
            // An axis that the format can't hold comes back as channel numbers from 0, so At(i) is
            // i.
            for (int i : {0, 699}) EXPECT_NEAR(read.x.At(i), held ? x->At(i) : i, 1e-5 * x->step);
            // y has whole steps and is held whenever the whole x axis is, even beside a narrow x.
            if (c.dimension == 2) { EXPECT_NEAR(read.y.At(4), c.holdsWhole ? 14 : 4, 1e-9); }
        }
}

TEST_F(SpectrumFiles, TheGridOfAPlotCanBeReadAgain)
{
    CountGrid grid(CountGrid::Holds::Density, 40, {2.5, 2.7}, 30, {-3, 12});
    // Cells are 0.005 by 0.5, so the point falls in column 20 and row 6. 0.0625 is 1/16, exact in
    // binary and in text, which allows the comparison with EXPECT_EQ.
    grid.Add(2.6012, 0.1, 0.0625);
    for (const char* name : {"grid.txt", "grid.spa"}) EXPECT_EQ(WriteAndRead(Spectrum(grid), name).At(20, 6), 0.0625);
    const Spectrum read = WriteAndRead(Spectrum(grid), "grid.txt");
    EXPECT_NEAR(read.x.GetLowEdge(), 2.5, 1e-8);
    EXPECT_NEAR(read.y.GetHighEdge(), 12, 1e-8);
    // Only the cell that isn't zero is listed, and the line of -1 marks the end.
    EXPECT_THAT(*ReadWholeFile(folder + "/grid.spa"),
                ContainsRegex("^\"X_Y\" \\(40 30\\)\n\\*\\*\\* [A-Z]{3} [0-9]{2} [0-9:]{8} [0-9]{4}\n 1\n2 float\n"
                              "\\(\"X\" \"Y\"\\)\n-{44}\n\\(20 6\\) 0.0625\n\\(-1 -1\\) -1\n$"));
}

TEST_F(SpectrumFiles, GanilIsReadAcrossItsFillersAndSaturates)
{
    const auto [spectrum, message] = ParseSpectrum({2, "run.2d"}, GanilFile());
    ASSERT_TRUE(spectrum) << message;
    // 1023 and 1024 lie on either side of the filler; taking it for a count would shift all later
    // cells.
    for (int cell : {0, 1023, 1024, 1499}) EXPECT_EQ(spectrum->counts[cell], cell);
    EXPECT_EQ(spectrum->x.At(1), 102);
    EXPECT_EQ(spectrum->y.At(2), 9);
    // The sample names no y axis, so Y stands in.
    EXPECT_EQ(spectrum->name + spectrum->x.name + spectrum->y.name, "E_DETOFY");

    Spectrum strong(spectrum->x, spectrum->y);
    strong.At(3, 1) = 40000;
    int run = 9999;
    const std::string path = folder + "/strong.2D";
    EXPECT_THAT(WriteSpectrum(strong, path, &run).message, HasSubstr("16 bits"));
    EXPECT_EQ(ReadSpectrum({2, path}).spectrum->At(3, 1), 32767);
    EXPECT_EQ(ReadWholeFile(path)->size(), 260 + 3002u);
    EXPECT_EQ(ReadWholeFile(path)->substr(18, 10), "RUN = 9999");
    // The run number was written as 9999 and then moved on for the next file; after four nines it
    // starts again at 1.
    EXPECT_EQ(run, 1);
    EXPECT_FALSE(WriteSpectrum(strong, folder + "/no/such.2d").written);
}

TEST_F(SpectrumFiles, TextAsOthersWriteIt)
{
    // The title and the empty line are passed over, and the lines are sorted by x. The places are
    // uneven, so the step is their mean: (4 - 1) / 2.
    const Spectrum own = *ParseSpectrum({1, "a.txt"}, "title\r\n1 5\r\n\r\n4 7\r\n2\t6").spectrum;
    EXPECT_THAT(own.x.places, ElementsAre(1, 2, 4));
    EXPECT_THAT(own.counts, ElementsAre(5, 6, 7));
    EXPECT_EQ(own.x.step, 1.5);

    // The axes span just the channels mentioned, x from 5 to 7 and y from -777 to -776. Counts run
    // along x first, so (7, -776) is the last of six.
    const Spectrum bare = *ParseSpectrum({2, "a.dat"}, "(5,-777)\t70000\n\n7 -776 2\n").spectrum;
    EXPECT_THAT(bare.counts, ElementsAre(70000, 0, 0, 0, 0, 2));
    EXPECT_EQ(bare.y.At(0), -777);

    // ROOT adds a bin for underflow and one for overflow, so a row here is 4 bins long: bin 10 is
    // 2 + 4 * 2, the last cell, and bin 0 lies outside. The title names y before x.
    const Spectrum root = *ParseSpectrum({2, "a.root"},
                                         "{\n TH2D *h = new TH2D(\"h\",\"dE:tof\",2,0,1,2,10,30);\n"
                                         "h->SetBinContent(0,9);\nh->SetBinContent(10,40000);\n}")
                               .spectrum;
    EXPECT_THAT(root.counts, ElementsAre(0, 0, 0, 40000));
    EXPECT_EQ(root.x.At(1), 0.75);
    EXPECT_EQ(root.x.name + " " + root.y.name, "tof dE");

    // The content decides the dimension, not the 2 that was asked for.
    const auto flat = ParseSpectrum({2, "a.spa"}, "\"e\" (3)\n***\n 1\n1 long\n\n----\n(2) 8\n(-1) -1\n").spectrum;
    EXPECT_EQ(flat->dimension, 1);
    EXPECT_EQ(flat->x.name, "Param1");
}

TEST_F(SpectrumFiles, WhatIsWrongIsSaid)
{
    const std::string zarl = "\"a\" (4 4)\n***\n 1\n2 word\n\n----\n(1 1) 5\n", prose(400, 'e');
    // The limit of 67108864 cells is 8192 * 8192; 9000 * 9000 is already above it. Sizes have to
    // be checked before memory is taken, as a few bytes can claim billions of cells.
    const struct { G_spectre file; std::string content; const char* said; bool kept = false; } cases[] = {
        {{2, "a.spa"}, zarl + "(1 x) 5\n", "a.spa, line 8: ", true},
        {{2, "a.spa"}, zarl + "(-5 2) 5\n", "line 8: the channel lies outside", true},
        {{2, "a.spa"}, zarl, "end mark", true},
        {{1, "a.txt"}, "t\n1 2\n2 5\n3\n", "a.txt, line 4: ", true},
        {{1, "a.txt"}, "t\n1 2\n", "at least two lines"},
        {{2, "a.spa"}, "\"a\" (4 4)\n***\n 1\n1 word\n", "line 4"},
        {{2, "a.spa"}, "\"a\" (99999 99999)\n***\n 1\n2 word\n", "more than the 67108864"},
        {{2, "a.txt"}, "0 0 1\n2000000000 2000000000 1\n", "more than the 67108864"},
        {{2, "a.txt"}, "", "line 1"},
        {{2, "a.root"}, "new TH2F(\"a\",\"b\",9000,0,1,9000,0,1);", "more than the 67108864"},
        {{1, "a.root"}, "new TH1F(\"a\",\"b\",9,1,1);", "range of an axis is empty"},
        {{1, "a.root"}, std::string("root\0\0\xf0", 7), "not a macro"},
        {{2, "a.2d"}, GanilFile().substr(0, 3261), "needs 3262"},
        {{2, "a.2d"}, GanilFile(1 << 30), "more than the 67108864"},
        {{1, "a.1d"}, GanilFile(), "two dimensions"},
        {{2, "a.grd"}, prose, "more than the 67108864"},
        {{2, "a.grd"}, "short", "needs 200"},
        {{2, "a.spa"}, prose, "line 1"},
        {{2, "a.spc"}, prose, "doesn't support yet"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.said);
        const auto [spectrum, message] = ParseSpectrum(c.file, c.content);
        EXPECT_THAT(message, HasSubstr(c.said));
        ASSERT_EQ(spectrum.has_value(), c.kept);
        if (c.kept) { EXPECT_EQ(std::ranges::max(spectrum->counts), 5); }
    }
}

TEST_F(SpectrumFiles, OutputsAreNamedAfterTheInputAndNeverAsIt)
{
    // A digit after R counts up and goes from 9 to 0; other names get a b. An R in the folder
    // doesn't matter, and a name of nothing but R7 isn't counted up either. The result list takes
    // the ending bir, with a b only if it would otherwise overwrite the input.
    const struct { const char *input, *model, *list; } cases[] = {
        {"/d/run.spa", "/d/runb.spa", "/d/run.bir"},     {"/d/runR7.2d", "/d/runR8.2D", "/d/runR7.bir"},
        {"/d/runR9.2d", "/d/runR0.2D", "/d/runR9.bir"},  {"/R1/R7.2D", "/R1/R7b.2D", "/R1/R7.bir"},
        {"/d.x/spectrum", "/d.x/spectrumb", "/d.x/spectrum.bir"}, {"/d/a.bir", "/d/ab.bir", "/d/ab.bir"}};
    for (const auto& c : cases) {
        EXPECT_EQ(DeriveModelName({2, c.input}), c.model);
        EXPECT_EQ(DeriveResultName({2, c.input}), c.list);
    }
}
