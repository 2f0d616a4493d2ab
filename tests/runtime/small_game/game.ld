/* Addresses at which the real game has no routine that is written here. */
SECTIONS
{
    .boot 0x80022000 : { boot.o(.text.first) boot.o(.text .text.*) }
    .main 0x8010D000 : { main.o(.text.first) main.o(.text .text.*) }
    .main_data 0x8010F000 : { *(.rodata .rodata.* .data .data.*) }
    .bss 0x80700000 (NOLOAD) : { *(.bss .bss.* COMMON) }
    OVERLAY 0x80391C00 : AT(0x90000000)
    {
        .front_end { front_end.o(.text.first) front_end.o(.text .text.*) }
        .battle { battle.o(.text.first) battle.o(.text .text.*) }
    }
    /DISCARD/ : { *(.MIPS.abiflags .reginfo .pdr .gnu.attributes .comment .note*) }
}

load_compressed_rom_block = 0x80006814;
draw_screen = 0x80391C00;
osCreateThread = 0x80006F30;
osStartThread = 0x80007080;
osCreateMesgQueue = 0x80006A00;
osSendMesg = 0x800075E0;
osRecvMesg = 0x80007270;
report = 0x808F1010;
double_s4 = 0x808F1020;
call_twice = 0x808F1030;
