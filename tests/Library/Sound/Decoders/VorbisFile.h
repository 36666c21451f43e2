/*
 * Encodes a synthetic sweep to Ogg Vorbis in memory with libvorbis. Encode sets up the encoder,
 * writes the three header packets, submits all the samples at once, then moves packet after packet
 * from the encoder through the Ogg stream into the returned string.
 */
#pragma once

#include <vorbis/vorbisenc.h>

#include "DecoderTest.h"

// The sweep as an Ogg Vorbis file of 8000 frames a second.
struct VorbisFile {
    int frames = 8000;
    std::vector<int> channels = {0};  // which of the sweep's stands in each place
    std::vector<std::string> comments = {};
    int serialNumber = 1;

    std::string Encode() const {
        constexpr int rate = 8000;
        vorbis_info info;
        vorbis_comment tags;
        vorbis_dsp_state encoder;
        vorbis_block block;
        ogg_stream_state stream;
        vorbis_info_init(&info);
        vorbis_encode_init_vbr(&info, std::ssize(channels), rate, 0.5f);
        vorbis_comment_init(&tags);
        for (const std::string& comment : comments) vorbis_comment_add(&tags, comment.c_str());
        vorbis_analysis_init(&encoder, &info);
        vorbis_block_init(&encoder, &block);
        ogg_stream_init(&stream, serialNumber);

        std::string file;
        const auto writePages = [&] {
            for (ogg_page page; ogg_stream_flush(&stream, &page);) {
                file.append(page.header, page.header + page.header_len).append(page.body, page.body + page.body_len);
            }
        };
        ogg_packet packets[3];
        vorbis_analysis_headerout(&encoder, &tags, &packets[0], &packets[1], &packets[2]);
        for (ogg_packet& packet : packets) ogg_stream_packetin(&stream, &packet);
        // Flushed here so that the first audio packet begins a new page, as Ogg Vorbis requires
        // after the headers.
        writePages();

        float** buffer = vorbis_analysis_buffer(&encoder, frames);
        // The encoder has one array per channel, and the pointer steps to the next one after each.
        for (const int channel : channels) {
            for (int frame = 0; frame < frames; ++frame) (*buffer)[frame] = Sweep(1.0 * frame / rate, channel);
            ++buffer;
        }
        vorbis_analysis_wrote(&encoder, frames);
        // A length of 0 marks the end of the stream; without it the last blocks would not come out
        // and no packet would be flagged as the last.
        vorbis_analysis_wrote(&encoder, 0);
        for (int count = 1; vorbis_analysis_blockout(&encoder, &block) == 1; ++count) {
            vorbis_analysis(&block, &packets[0]);
            ogg_stream_packetin(&stream, &packets[0]);
            if (count % 8 == 0) writePages();
        }
        writePages();

        ogg_stream_clear(&stream);
        vorbis_block_clear(&block);
        vorbis_dsp_clear(&encoder);
        vorbis_comment_clear(&tags);
        vorbis_info_clear(&info);
        return file;
    }
};
